import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { citedPathAtom } from '#renderer/features/viewers/passage/cited-path.ts';
import { rangeText } from '#renderer/features/viewers/passage/place-choice.tsx';
import { fileGroupOf } from '#renderer/shared/components/icons/file-group.ts';
import { baseName } from '#renderer/shared/paths.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import type { Span } from '#shared/service-api/evidence.ts';

/** Shows where sources lead. */
export function SourceNote({ citations }: { citations: readonly Citation[] }) {
  const { t } = useTranslation('viewers', { keyPrefix: 'evidencePanel' });
  return (
    <>
      {citations.map((citation) => (
        <div key={citation.ref_id}>
          <SourceLocation citation={citation} />
        </div>
      ))}
      {citations.length === 1 && t('hoverOpen')}
    </>
  );
}

interface SourceLocationProps {
  citation: Citation;
  /** Of a text, where they are known. */
  lines?: Span;
}

/** The name of the cited document, with the page, the rows or the lines if they are known. */
export function SourceLocation({ citation, lines }: SourceLocationProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'sourceReference' });
  const path = useAtomValue(citedPathAtom)(citation.document_id);
  const { cell_range: cells, highlight_strategy: strategy, places = [citation] } = citation;
  const rows = places.flatMap(({ cell_range: each }) =>
    each ? rangeText(each.row_start, each.row_end) : [],
  );
  const isOneRow = rows.length === 1 && cells?.row_start === cells?.row_end;
  const pages = new Set(places.map(({ page_number }) => page_number));
  const name = path ? baseName(path) : citation.filename;
  const place = () => {
    if (cells) {
      const inSheet = t('rows', { ranges: rows.join(', '), count: isOneRow ? 1 : 2 });
      return `${t('sheetName', { name: cells.sheet_name })}, ${inSheet}`;
    }
    if (lines)
      return t('lines', { ranges: rangeText(lines.first, lines.last), count: lines.last - lines.first + 1 });
    if (strategy !== 'page_text') return undefined;
    const ranges = [...pages].join(', ');
    if (fileGroupOf(name ?? '') === 'presentation') return t('slides', { ranges, count: pages.size });
    return t('pages', { ranges, count: pages.size });
  };
  return [name ?? t('locationFailed'), name && place()].filter(Boolean).join(' · ');
}
