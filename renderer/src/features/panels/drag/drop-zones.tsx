/*
 * Offers a pane as a landing place while a tab or a file of the tree is dragged. One derived atom
 * turns either drag into the same shape, a panel id, a drop effect and a drop function, so the
 * zones need not know which it is. A single pane gets two half zones, and a split view gets a full
 * zone over the pane that does not hold the panel yet.
 */
import { atom, useAtomValue } from 'jotai';
import { fileTreeDragItemAtom } from '#renderer/features/project/file-tree-drag.ts';
import {
  filePanel,
  findPaneByPanelId,
  focusedPaneAtom,
  isSplitViewAtom,
  mainPanelIdsAtom,
  type PaneId,
} from '../panels.ts';
import styles from './drop-zones.module.css';
import { handleNativeFileDrop, handlePanelDrop } from './place-drop.ts';
import { panelTabDragItemAtom } from './tab-drag.ts';
import { useDropTarget } from './use-drop-target.ts';

/** A tab that is dragged, or a file of the tree. */
const draggedPanelAtom = atom((get) => {
  const tab = get(panelTabDragItemAtom);
  if (tab) {
    const drop = (pane: PaneId) => handlePanelDrop(tab.panelId, pane);
    return { panelId: tab.panelId, dropEffect: 'move' as const, drop };
  }
  // Reached only without a dragged tab, which goes first.
  const item = get(fileTreeDragItemAtom);
  if (item?.kind !== 'file') return null;
  const drop = (pane: PaneId) => handleNativeFileDrop(item.path, pane);
  // The id that the file's panel would have, so a file that is open already gets no zone over its
  // own pane in a split view.
  return { panelId: filePanel(item.path).id, dropEffect: 'copy' as const, drop };
});

/** Lie over a pane while something is dragged that it would take: over one half each where the drop splits it. */
export function DropZones({ pane }: { pane: PaneId }) {
  const dragged = useAtomValue(draggedPanelAtom);
  const isSplit = useAtomValue(isSplitViewAtom);
  const panelIds = useAtomValue(mainPanelIdsAtom);
  if (!dragged) return null;
  if (isSplit) return findPaneByPanelId(dragged.panelId) !== pane && <DropZone pane={pane} area="full" />;
  // Nothing would be left for the other side. `every` is also true for an empty pane, which
  // therefore shows no halves either.
  if (panelIds.every((panelId) => panelId === dragged.panelId)) return null;
  return (
    <>
      <DropZone pane="main" area="left" />
      <DropZone pane="sub" area="right" />
    </>
  );
}

function DropZone({ pane, area }: { pane: PaneId; area: 'full' | 'left' | 'right' }) {
  const dragged = useAtomValue(draggedPanelAtom);
  const isFocused = useAtomValue(focusedPaneAtom) === pane;
  const { isOver, dropHandlers } = useDropTarget({
    accepts: () => dragged?.dropEffect,
    onDrop: () => dragged?.drop(pane),
  });
  return (
    <div
      className={styles.zone}
      data-area={area}
      data-over={isOver || undefined}
      data-focused={isFocused || undefined}
      {...dropHandlers}
    />
  );
}
