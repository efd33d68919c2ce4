import i18next from 'i18next';
import { atom } from 'jotai';
import { toast } from 'sonner';
import { asType, panelMapAtom, visiblePanelIdsAtom } from '#renderer/features/panels/panels.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { baseName, extensionOf } from '#renderer/shared/paths.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import { citedPathAtom } from './cited-path.ts';
import type { DocumentHighlighter } from './document-highlighter.ts';

/** They are found by their regions and need no text. */
const previewImageExtensions = ['png', 'jpg', 'jpeg', 'webp', 'bmp'];

const lastOpenedAtom = atom<{ key: string; refId: string } | null>(null);

/** The reference whose passage stands in one of the panes. */
export const shownReferenceAtom = atom((get) => {
  const opened = get(lastOpenedAtom);
  const panels = get(visiblePanelIdsAtom).map((id) => asType('file', get(panelMapAtom).get(id)));
  return opened && panels.some((panel) => panel?.citation?.key === opened.key) ? opened.refId : null;
});

let clicks = 0;

/** Shows what a reference of an answer leads to; `number` is how the answer writes it. Never fails. */
export async function openReference(
  highlighter: DocumentHighlighter,
  citation: Citation,
  number: string,
): Promise<void> {
  const filePath = pageStore.get(citedPathAtom)(citation.document_id);
  if (filePath === undefined) {
    console.error('페이지 이동 오류: 파일 경로를 찾지 못함');
    toast.error(i18next.t('viewers:documentNavigationFailed'));
    return;
  }
  const { highlight_quotes: quotes = [], text_ranges: textRanges, cell_range: cellRange } = citation;
  const isImage = previewImageExtensions.includes(extensionOf(baseName(filePath)));
  if (!isImage && quotes.join('').trim() === '' && !textRanges?.length && !cellRange) {
    console.error('하이라이트 청크를 찾지 못함');
    return;
  }
  if (!citation.chunk_id) {
    console.error('하이라이트 청크 ID를 찾지 못함');
    return;
  }
  const key = `${citation.ref_id}:${++clicks}`;
  pageStore.set(lastOpenedAtom, { key, refId: citation.ref_id });
  try {
    await highlighter.openAndHighlight({
      filePath,
      citation: {
        key,
        number,
        documentId: citation.document_id,
        pageNumber: citation.page_number,
        quotes,
        regions: citation.highlight_regions ?? [],
        textRanges,
        cellRange,
      },
      targetPane: 'main',
    });
  } catch (error) {
    console.error('하이라이팅 실패:', error);
    toast.error(i18next.t('viewers:documentNavigationFailed'));
  }
}
