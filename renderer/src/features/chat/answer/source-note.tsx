import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { docIdToMd5Atom, md5ToPathsAtom } from '#renderer/features/page-values/documents.ts';
import { baseName } from '#renderer/shared/paths.ts';
import type { Citation } from '#shared/service-api/conversations.ts';

/** Names the document that a reference leads to, and the place in it where that has a name. */
export function SourceNote({ citation }: { citation: Citation }) {
  const { t } = useTranslation('chat', { keyPrefix: 'sourceReference' });
  const md5 = useAtomValue(docIdToMd5Atom)?.get(citation.document_id);
  const [path] = useAtomValue(md5ToPathsAtom)?.get(md5 ?? '') ?? [];
  const { cell_range: cells, highlight_strategy: strategy, page_number: page } = citation;
  const place = cells
    ? `${t('sheetName', { name: cells.sheet_name })}, ${t('rows', { ranges: rangeText(cells.row_start, cells.row_end) })}`
    : strategy === 'page_text' && t('pages', { ranges: page });
  return [path ? baseName(path) : t('locationFailed'), path && place].filter(Boolean).join(' · ');
}

function rangeText(start: number, end: number): string {
  return start === end ? String(start) : `${start}–${end}`;
}
