import i18next from 'i18next';
import { atom } from 'jotai';
import { toast } from 'sonner';
import { asType, panelMapAtom, visiblePanelIdsAtom } from '#renderer/features/panels/panels.ts';
import { openEvidence } from '#renderer/features/viewers/evidence/evidence-panel.tsx';
import { citationTargetOf } from '#renderer/features/viewers/passage/citation-target.ts';
import { findCitedPath } from '#renderer/features/viewers/passage/cited-path.ts';
import { baseName, extensionOf } from '#renderer/shared/paths.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import { knownTitle } from '../conversations/conversation-api.ts';
import type { DocumentHighlighter } from './document-highlighter.ts';

const log = areaLog('CHAT');

/** In pictures, passages are marked by region, so that no text is needed. */
const previewImageExtensions = ['png', 'jpg', 'jpeg', 'webp', 'bmp'];

/** The reference whose passage is shown in one of the panes. */
export const shownReferenceAtom = atom((get) => {
  const panels = get(visiblePanelIdsAtom).flatMap((id) => get(panelMapAtom).get(id) ?? []);
  const marked = panels.map((panel) => asType('file', panel)?.citation?.refId).find(Boolean);
  const evidence = panels.map((panel) => asType('evidence', panel)).find(Boolean);
  return marked ?? evidence?.citation.ref_id ?? null;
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
  const click = ++clicks;
  const key = `${citation.ref_id}:${click}`;
  const filePath = await findCitedPath(citation.document_id);
  // Meanwhile another reference was clicked.
  if (click !== clicks) return;
  if (filePath === undefined && conversationId !== null) {
    const title = knownTitle(conversationId);
    openEvidence({ conversationId, citation, number, title, click: key });
    return;
  }
  if (filePath === undefined) {
    log.error('페이지 이동 오류: 파일 경로를 찾지 못함');
    toast.error(i18next.t('viewers:documentNavigationFailed'));
    return;
  }
  const { highlight_quotes: quotes = [], text_ranges: textRanges, cell_range: cellRange } = citation;
  const isImage = previewImageExtensions.includes(extensionOf(baseName(filePath)));
  if (!isImage && quotes.join('').trim() === '' && !textRanges?.length && !cellRange) {
    log.error('하이라이트 청크를 찾지 못함');
    return;
  }
  if (!citation.chunk_id) {
    log.error('하이라이트 청크 ID를 찾지 못함');
    return;
  }
  try {
    await highlighter.openAndHighlight({
      filePath,
      citation: citationTargetOf(citation, key, number),
      targetPane: 'main',
    });
  } catch (error) {
    log.error('하이라이팅 실패:', error);
    toast.error(i18next.t('viewers:documentNavigationFailed'));
  }
}
