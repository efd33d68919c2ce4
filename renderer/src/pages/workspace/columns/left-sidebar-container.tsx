/*
 * Holds the left column at the width kept in the layout atoms and lets its edge be dragged.
 * Pointer moves and keyboard steps both end in handleLeftSidebarDrag, which gets the wanted width;
 * the new width comes back through the atom. The handle stands outside the hidden content, so it
 * can still be grabbed when the column is minimized.
 */
import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import {
  handleLeftSidebarDrag,
  handleSidebarDragEnd,
  handleSidebarDragStart,
  leftSidebarStateAtom,
  leftSidebarWidthAtom,
} from '#renderer/features/layout/layout.ts';
import { ResizeHandle } from '#renderer/features/layout/resizing/resize-handle.tsx';
import { useColumnDrag } from '#renderer/features/layout/resizing/use-column-drag.ts';
import styles from './columns.module.css';

/** While it is closed, its edge stays at the window's and opens it again. */
export function LeftSidebarContainer({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  const isMinimized = useAtomValue(leftSidebarStateAtom) === 'minimized';
  const width = useAtomValue(leftSidebarWidthAtom);
  const { isDragging, startDrag } = useColumnDrag({
    name: 'left-sidebar-resize',
    cursor: isMinimized ? 'e-resize' : 'col-resize',
    onStart: handleSidebarDragStart,
    // The column begins at the window's left edge, so the pointer's x position is the wanted
    // width.
    onMove: ({ clientX }) => handleLeftSidebarDrag(clientX),
    onEnd: handleSidebarDragEnd,
  });
  return (
    <div className={styles.leftSidebar} style={{ width }}>
      <nav className={styles.content} hidden={isMinimized}>
        {children}
      </nav>
      <ResizeHandle
        label={t('columns.resizeSidebar')}
        side={isMinimized ? 'left' : 'right'}
        className={isMinimized ? styles.reopen : ''}
        active={isDragging}
        onMouseDown={startDrag}
        value={(width / window.innerWidth) * 100}
        onStep={(pixels) => handleLeftSidebarDrag(width + pixels)}
      />
    </div>
  );
}
