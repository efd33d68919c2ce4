/*
 * Puts a cells bar above a workbook and keeps the two in step through one address string. A typed
 * address is parsed and handed to the grid as its selection, and a selection made in the grid is
 * written back as an address. On attaching, the cells are read from the grid's control and not
 * from the address.
 */
import { useRef, useState } from 'react';
import { ExcelViewer } from '../../excel/excel-viewer.tsx';
import type { SheetControl } from '../../excel/kit/sheet-control.ts';
import type { WorkbookSource } from '../../excel/load/load-workbook.ts';
import type { ArtifactFile } from './attach-file.ts';
import { type CellArea, cellAddressOf, parseCellAddress } from './cell-address.ts';
import { CellsBar, type ChosenCells } from './cells-bar.tsx';
import styles from './part-bar.module.css';

/** A created workbook, whose cells can be chosen for a change. */
export function ArtifactWorkbook({ file, ...source }: WorkbookSource & { file: ArtifactFile }) {
  const controlRef = useRef<SheetControl>(undefined);
  const [address, setAddress] = useState('');
  const area = parseCellAddress(address);
  // The grid's selection counts from 0 and addresses from 1, so B2:C10 becomes rows 1 to 9 and
  // columns 1 to 2.
  return (
    <div className={styles.workbook}>
      <CellsBar
        file={file}
        address={address}
        onAddress={setAddress}
        readCells={(chosen) => controlRef.current && readCells(controlRef.current, chosen)}
      />
      <ExcelViewer
        {...source}
        ref={controlRef}
        selection={
          area && {
            startRow: area.row_start - 1,
            endRow: area.row_end - 1,
            startColumn: area.column_start - 1,
            endColumn: area.column_end - 1,
          }
        }
        onSelect={(range) => setAddress(cellAddressOf(range))}
      />
    </div>
  );
}

/** The cells, which have been selected as soon as they were typed. */
function readCells(control: SheetControl, { row_start, column_start }: CellArea): ChosenCells | undefined {
  // The control's range is what gets attached, since it also knows the sheet. Before the control
  // exists, the caller returns undefined and the cells are refused.
  const range = control.getSelectedRange();
  // A range that the sheet doesn't have could not be selected.
  if (range?.row_start !== row_start || range.column_start !== column_start) return undefined;
  const isOneOfSeveral = control.getAllSheets().length > 1;
  // Without values the range is still attached, with an empty text.
  const values = control.getSelectedValues() ?? [];
  return { range, values, ...(isOneOfSeveral && { sheet: range.sheet_name }) };
}
