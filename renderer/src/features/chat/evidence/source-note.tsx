import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { citedPathAtom } from '#renderer/features/viewers/passage/cited-path.ts';
import { rangeText } from '#renderer/features/viewers/passage/place-choice.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import type { Citation } from '#shared/service-api/conversations.ts';

/** Shows the name of the cited document, with the page or the rows if they are known. */
export function SourceNote({ citation }: { citation: Citation }) {
  const { t, i18n } = useTranslation('chat', { keyPrefix: 'sourceReference' });
  const path = useAtomValue(citedPathAtom)(citation.document_id);
  const { cell_range: cells, highlight_strategy: strategy, places = [citation] } = citation;
  const rows = places.flatMap(({ cell_range: each }) =>
    each ? rangeText(each.row_start, each.row_end) : [],
  );
  const isOneRow = rows.length === 1 && cells?.row_start === cells?.row_end;
  const pages = new Set(places.map(({ page_number }) => page_number));
  const name = path ? baseName(path) : citation.filename;
  const place = cells
    ? `${t('sheetName', { name: cells.sheet_name })}, ${t('rows', { ranges: rows.join(', '), count: isOneRow ? 1 : 2 })}`
    : strategy === 'page_text' && t('pages', { ranges: [...pages].join(', '), count: pages.size });
  return (
    <>
      {[name ?? t('locationFailed'), name && place].filter(Boolean).join(' · ')}
      <br />
      {i18n.t('viewers:evidencePanel.hoverOpen')}
    </>
  );
}
