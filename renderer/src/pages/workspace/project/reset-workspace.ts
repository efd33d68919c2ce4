import { openCanvases } from '#renderer/features/canvas/open-canvases.ts';
import { setFileTreeLoadStatus } from '#renderer/features/document-sync/load-status.ts';
import { isProcessingCardExpandedAtom } from '#renderer/features/document-sync/status/document-processing-status.tsx';
import { showHome } from '#renderer/features/layout/layout.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { clearPanels } from '#renderer/features/panels/panels.ts';
import {
  fileTreeAtom,
  invalidFilesAtom,
  totalFileCountAtom,
  validFileCountAtom,
} from '#renderer/features/project/documents.ts';
import { analysisErrorAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Leads to the home. With `resetProjectData` the page is as for a folder that has just been chosen. */
export function resetWorkspace({ resetProjectData = true } = {}): void {
  clearPanels();
  pageStore.set(viewingChatIdAtom, null);
  showHome();
  if (!resetProjectData) return;
  openCanvases()?.clearCanvas();
  pageStore.set(fileTreeAtom, null);
  setFileTreeLoadStatus('idle', { reason: 'workspace_reset', expectedFileTree: false });
  pageStore.set(totalFileCountAtom, null);
  pageStore.set(validFileCountAtom, null);
  pageStore.set(invalidFilesAtom, null);
  pageStore.set(analysisErrorAtom, null);
  pageStore.set(isProcessingCardExpandedAtom, false);
}
