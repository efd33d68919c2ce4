import { fileTreeDragItemAtom } from '#renderer/features/project/file-tree-drag.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import {
  filePanel,
  findPaneByPanelId,
  isSplitViewAtom,
  movePanelToPane,
  openPanelInPane,
  type PaneId,
  splitMainPaneFromDraggedPanel,
  splitMainPaneWithPanel,
} from '../panels.ts';

/** A file of the tree was dropped on a pane, or on the half of a single one that becomes that pane. */
export function handleNativeFileDrop(path: string, targetPane: PaneId): void {
  pageStore.set(fileTreeDragItemAtom, null);
  const panel = filePanel(path);
  const pane = findPaneByPanelId(panel.id);
  if (pane) handlePanelDrop(panel.id, targetPane);
  else if (targetPane === 'main' && !pageStore.get(isSplitViewAtom)) splitMainPaneWithPanel(panel, 'main');
  else openPanelInPane({ panel, targetPane });
}

export function handlePanelDrop(panelId: string, targetPane: PaneId): void {
  const pane = findPaneByPanelId(panelId);
  if (!pane) return;
  if (pane !== targetPane) movePanelToPane({ panelId, targetPane });
  else if (!pageStore.get(isSplitViewAtom)) splitMainPaneFromDraggedPanel(panelId);
}
