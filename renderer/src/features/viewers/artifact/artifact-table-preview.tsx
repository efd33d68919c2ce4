import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import preview from './artifact-preview.module.css';
import { ArtifactPreviewLoading } from './artifact-preview-loading.tsx';
import styles from './artifact-table-preview.module.css';
import { loadTablePreview, type TablePreview } from './table-preview.ts';

/** Shows the beginning and the end of a table that an answer made. */
export function ArtifactTablePreview({ tableUrl }: { tableUrl: string }) {
  const { t } = useTranslation('viewers');
  const query = useQuery({
    queryKey: ['artifact-table', tableUrl],
    queryFn: ({ signal }) => loadTablePreview(tableUrl, signal),
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  if (hasFailed(query)) return <p className={preview.message}>{t('previewUnavailable')}</p>;
  return query.data ? <Table {...query.data} /> : <ArtifactPreviewLoading />;
}

function Table(table: TablePreview) {
  const { t } = useTranslation('viewers');
  const { rows, tail, tailStartRow = 0, rowsTruncated } = table;
  const [header = [], ...body] = rows;
  const omitted = tail.length > 0 ? tailStartRow - rows.length - 1 : 0;
  return (
    <div className={styles.preview}>
      <p className={preview.note}>
        <Summary {...table} />
      </p>
      <div className={styles.scroller}>
        <table>
          <thead>
            <ArtifactTableRow number={1} cells={header} isHeader />
          </thead>
          <tbody>
            <NumberedRows rows={body} from={2} />
            {(omitted > 0 || (rowsTruncated && tail.length === 0)) && (
              <tr className={styles.omitted}>
                <td colSpan={header.length + 1}>
                  {omitted > 0 ? t('tablePreview.omitted', { rows: omitted.toLocaleString() }) : '⋯'}
                </td>
              </tr>
            )}
            <NumberedRows rows={tail} from={tailStartRow} />
          </tbody>
        </table>
      </div>
    </div>
  );
}

function Summary({ rows, tail, rowsTotal, columnsTotal = 0, rowsTruncated, columnsTruncated }: TablePreview) {
  const { t } = useTranslation('viewers');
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

function NumberedRows({ rows, from }: { rows: readonly string[][]; from: number }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: rows have no identity but their number
  return rows.map((cells, i) => <ArtifactTableRow key={i} number={from + i} cells={cells} />);
}

interface ArtifactTableRowProps {
  number: number;
  cells: readonly string[];
  isHeader?: boolean;
}

function ArtifactTableRow({ number, cells, isHeader = false }: ArtifactTableRowProps) {
  const Cell = isHeader ? 'th' : 'td';
  return (
    <tr>
      <th scope="row" className={styles.number}>
        {number}
      </th>
      {cells.map((text, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: cells have no identity but their place
        <Cell key={i} title={text}>
          {text}
        </Cell>
      ))}
    </tr>
  );
}
