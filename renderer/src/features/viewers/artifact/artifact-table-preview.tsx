/*
 * Loads a shortened table and draws its first rows, a gap and its last rows under their numbers in
 * the full table. One address string links the cells bar, the highlighted cells and copying:
 * typing sets it, and so does selecting text in the table. It is parsed again on each render, so
 * an address that can't be read highlights nothing. Row numbers written into the markup let a
 * selection be traced back to its cells.
 */
import { useQuery } from '@tanstack/react-query';
import { type ClipboardEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { textOf } from '../excel/kit/copy-cells.ts';
import preview from './artifact-preview.module.css';
import { ArtifactPreviewLoading } from './artifact-preview-loading.tsx';
import styles from './artifact-table-preview.module.css';
import type { ArtifactFile } from './part/attach-file.ts';
import { type CellArea, cellAddressOf, parseCellAddress } from './part/cell-address.ts';
import { CellsBar } from './part/cells-bar.tsx';
import { cellValues, includesCell, selectedCellsIn } from './part/table-cells.ts';
import { loadTablePreview, type TablePreview } from './table-preview.ts';

/** Shows the beginning and the end of a table that an answer made. */
export function ArtifactTablePreview({ file, tableUrl }: { file: ArtifactFile; tableUrl: string }) {
  const { t } = useTranslation('viewers');
  // The URL identifies the data, which never goes stale, so a cached table is shown without a new
  // request. A failure isn't retried and leads straight to the message.
  const query = useQuery({
    queryKey: ['artifact-table', tableUrl],
    queryFn: ({ signal }) => loadTablePreview(tableUrl, signal),
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  if (hasFailed(query)) return <p className={preview.message}>{t('previewUnavailable')}</p>;
  return query.data ? <Table file={file} table={query.data} /> : <ArtifactPreviewLoading />;
}

function Table({ file, table }: { file: ArtifactFile; table: TablePreview }) {
  const { t } = useTranslation('viewers');
  const tableRef = useRef<HTMLTableElement>(null);
  const [address, setAddress] = useState('');
  const chosen = parseCellAddress(address);
  // Rows and columns count from 1, and row 1 is the header. If the total is unknown, the number of
  // loaded rows stands in for it.
  const { rows, tail, tailStartRow = 0, rowsTotal = rows.length, columnsTotal, rowsTruncated } = table;
  const [header = [], ...body] = rows;
  // With 50 first rows and a tail that starts at row 91, 91 - 50 - 1 = 40 rows are left out, 51 to
  // 90.
  const omitted = tail.length > 0 ? tailStartRow - rows.length - 1 : 0;

  useEffect(() => {
    // A selection outside the table gives no area and leaves the address alone, so one that was
    // typed stays.
    const follow = () => {
      const area = selectedCellsIn(tableRef.current);
      if (area) setAddress(cellAddressOf(area));
    };
    document.addEventListener('selectionchange', follow);
    return () => document.removeEventListener('selectionchange', follow);
  }, []);

  // Just the first corner has to lie in the table. Cells in the gap count as being there, though
  // cellValues finds no text for them.
  const readCells = (area: CellArea) => {
    const isThere = area.row_start <= rowsTotal && area.column_start <= (columnsTotal ?? header.length);
    return isThere ? { range: { sheet_name: '', ...area }, values: cellValues(table, area) } : undefined;
  };
  // A range of one cell, such as B2:B2, is written as B2, so copying it is left to the browser.
  const hasSeveral = chosen && cellAddressOf(chosen).includes(':');
  /** The selected text also has the cells beside the range. */
  const copy = (event: ClipboardEvent) => {
    if (!hasSeveral) return;
    // Without this the browser would copy its own selection instead of the text set below.
    event.preventDefault();
    event.clipboardData.setData('text/plain', textOf(cellValues(table, chosen)));
  };
  // The gap row has no data-row, so a selection that starts or ends in it doesn't change the
  // address. It shows a mere symbol when rows were cut off and there is no tail to count up to.
  return (
    <div className={styles.preview}>
      <CellsBar file={file} address={address} onAddress={setAddress} readCells={readCells} />
      <p className={preview.note}>
        <Summary {...table} />
      </p>
      <div className={styles.scroller}>
        <table ref={tableRef} data-has-range={hasSeveral} onCopy={copy}>
          <thead>
            <ArtifactTableRow number={1} cells={header} chosen={chosen} isHeader />
          </thead>
          <tbody>
            <NumberedRows rows={body} from={2} chosen={chosen} />
            {(omitted > 0 || (rowsTruncated && tail.length === 0)) && (
              <tr className={styles.omitted}>
                <td colSpan={header.length + 1}>
                  {omitted > 0 ? t('tablePreview.omitted', { rows: omitted.toLocaleString() }) : '⋯'}
                </td>
              </tr>
            )}
            <NumberedRows rows={tail} from={tailStartRow} chosen={chosen} />
          </tbody>
        </table>
      </div>
    </div>
  );
}

function Summary({ rows, tail, rowsTotal, columnsTotal = 0, rowsTruncated, columnsTruncated }: TablePreview) {
  const { t } = useTranslation('viewers');
  // The header isn't counted, so 50 loaded rows give 49 shown. An empty table gives 0 and not -1.
  const counts = {
    shown: Math.max(0, rows.length - 1).toLocaleString(),
    rows: Math.max(0, (rowsTotal ?? 0) - 1).toLocaleString(),
    columns: columnsTotal.toLocaleString(),
  };
  const kind = rowsTotal === undefined ? 'summaryUnknown' : rowsTruncated ? 'summary' : 'summaryAll';
  return [
    t(`tablePreview.${kind}`, { ...counts, count: (rowsTotal ?? rows.length) - 1 }),
    tail.length > 0 && t('tablePreview.tailShown', { rows: tail.length }),
    columnsTruncated && t('tablePreview.columnsTruncated'),
  ]
    .filter(Boolean)
    .join(' · ');
}

interface NumberedRowsProps {
  rows: readonly string[][];
  from: number;
  chosen?: CellArea;
}

function NumberedRows({ rows, from, chosen }: NumberedRowsProps) {
  return rows.map((cells, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: rows have no identity but their number
    <ArtifactTableRow key={i} number={from + i} cells={cells} chosen={chosen} />
  ));
}

interface ArtifactTableRowProps {
  number: number;
  cells: readonly string[];
  chosen?: CellArea;
  isHeader?: boolean;
}

/**
 * The row number takes the cell at index 0, so a value's cellIndex equals its column number, which
 * is i + 1 here. selectedCellsIn relies on this and on data-row.
 */
function ArtifactTableRow({ number, cells, chosen, isHeader = false }: ArtifactTableRowProps) {
  const Cell = isHeader ? 'th' : 'td';
  return (
    <tr data-row={number}>
      <th scope="row" className={styles.number}>
        {number}
      </th>
      {cells.map((text, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: cells have no identity but their place
        <Cell key={i} title={text} data-chosen={includesCell(chosen, number, i + 1) || undefined}>
          {text}
        </Cell>
      ))}
    </tr>
  );
}
