import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { citedPathAtom } from '#renderer/features/viewers/passage/cited-path.ts';
import { baseName } from '#renderer/shared/paths.ts';
import type { Citation } from '#shared/service-api/conversations.ts';

/** Shows the name of the cited document, with the page or the rows if they are known. */
export function SourceNote({ citation }: { citation: Citation }) {
  const { t, i18n } = useTranslation('chat', { keyPrefix: 'sourceReference' });
  const path = useAtomValue(citedPathAtom)(citation.document_id);
  const { cell_range: cells, highlight_strategy: strategy, page_number: page } = citation;
  const name = path ? baseName(path) : citation.filename;
  const place = cells
    ? `${t('sheetName', { name: cells.sheet_name })}, ${t('rows', { ranges: rangeText(cells.row_start, cells.row_end) })}`
    : strategy === 'page_text' && t('pages', { ranges: page });
  return (
    <>
      {[name ?? t('locationFailed'), name && place].filter(Boolean).join(' · ')}
      <br />
      {i18n.t('viewers:evidencePanel.hoverOpen')}
    </>
  );
}

function rangeText(start: number, end: number): string {
  return start === end ? String(start) : `${start}–${end}`;
}
