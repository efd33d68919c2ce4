/*
 * Shows workbooks side by side, each in a pane with a cited range of cells. A file named in the
 * address replaces the samples. The page remembers which pane was pressed last and marks it in a
 * data attribute.
 */
import { useMemo, useState } from 'react';
import { ExcelViewer } from '#renderer/features/viewers/excel/excel-viewer.tsx';
import type { CitationTarget } from '#renderer/features/viewers/passage/citation-target.ts';
import type { CellRange } from '#shared/service-api/cell-range.ts';
import styles from './viewers-page.module.css';

interface Sample {
  name: string;
  range: CellRange;
}

const samples: Sample[] = [
  { name: '가격/2025 소비자 가격표.xlsx', range: rowOf('정수기', 3, 5) },
  { name: '가격/2025 상반기 주문.csv', range: rowOf('Sheet1', 1204, 7) },
  { name: '가격/수리 부품 단가표.xls', range: rowOf('부품 단가', 7, 5) },
];

/**
 * One row from its first column on, counted from 1: `rowOf('정수기', 3, 5)` covers columns 1 to 5 of
 * row 3. As a function declaration it is hoisted, so the list above can call it.
 */
function rowOf(sheet_name: string, row: number, columns: number): CellRange {
  return { sheet_name, row_start: row, column_start: 1, row_end: row, column_end: columns };
}

/** Workbooks in panes side by side, each with cells that an answer cites; or one file of the address's choice. */
export function WorkbooksPage() {
  const name = new URLSearchParams(location.search).get('file');
  // Nothing is known of a file from the address, so the first cell of `Sheet1` is cited.
  const shown = name ? [{ name, range: rowOf('Sheet1', 1, 1) }] : samples;
  // Undefined until a pane is pressed, so none is marked at first.
  const [focused, setFocused] = useState<string>();
  return (
    <main className={styles.page}>
      {shown.map((sample) => (
        <section
          key={sample.name}
          className={styles.pane}
          data-file={sample.name}
          data-workspace-pane=""
          data-pane-focused={focused === sample.name}
          onPointerDown={() => setFocused(sample.name)}
        >
          <Workbook {...sample} />
        </section>
      ))}
    </main>
  );
}

function Workbook({ name, range }: Sample) {
  const citation = useMemo<CitationTarget>(
    () => ({ key: name, number: '1', pageNumber: 1, quotes: [], regions: [], cellRange: range }),
    [name, range],
  );
  const renderUrl = new URL(`./samples/${name}`, location.href).href;
  return <ExcelViewer filePath={name} renderUrl={renderUrl} citation={citation} />;
}
