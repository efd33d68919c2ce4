import i18next from 'i18next';
import { atom } from 'jotai';
import { toast } from 'sonner';
import { asType, panelMapAtom, visiblePanelIdsAtom } from '#renderer/features/panels/panels.ts';
import { openEvidence } from '#renderer/features/viewers/evidence/evidence-panel.tsx';
import { citationTargetOf } from '#renderer/features/viewers/passage/citation-target.ts';
import { citedPathAtom } from '#renderer/features/viewers/passage/cited-path.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { baseName, extensionOf } from '#renderer/shared/paths.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import type { DocumentHighlighter } from './document-highlighter.ts';

/** In pictures, passages are marked by region, so that no text is needed. */
const previewImageExtensions = ['png', 'jpg', 'jpeg', 'webp', 'bmp'];

const lastOpenedAtom = atom<{ key: string; refId: string } | null>(null);

/** The reference whose passage is shown in one of the panes. */
export const shownReferenceAtom = atom((get) => {
  const opened = get(lastOpenedAtom);
  const panels = get(visiblePanelIdsAtom).flatMap((id) => get(panelMapAtom).get(id) ?? []);
  if (opened && panels.some((panel) => asType('file', panel)?.citation?.key === opened.key))
    return opened.refId;
  const evidence = panels.map((panel) => asType('evidence', panel)).find(Boolean);
  return evidence?.citation.ref_id ?? null;
});

let clicks = 0;

export interface Reference {
  conversationId: string | null;
  citation: Citation;
  /** The number of the reference in the answer. */
  number: string;
}

/**
 * Opens the document of a reference at the passage. If the document has changed or is gone, it shows the passage as it
 * was. Errors are shown, not thrown.
 */
export async function openReference(
  highlighter: DocumentHighlighter,
  { conversationId, citation, number }: Reference,
): Promise<void> {
  const key = `${citation.ref_id}:${++clicks}`;
  const filePath = pageStore.get(citedPathAtom)(citation.document_id);
  if (filePath === undefined && conversationId !== null) {
    openEvidence({ conversationId, citation, number, click: key }, 'main');
    return;
  }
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
  pageStore.set(lastOpenedAtom, { key, refId: citation.ref_id });
  try {
    await highlighter.openAndHighlight({
      filePath,
      citation: citationTargetOf(citation, key, number),
      targetPane: 'main',
    });
  } catch (error) {
    console.error('하이라이팅 실패:', error);
    toast.error(i18next.t('viewers:documentNavigationFailed'));
  }
}
