/*
 * Holds the chat column and lets its left edge be dragged while its state is 'normal'. Width and
 * state come from the layout atoms, and both pointer and keyboard report a wanted width to
 * handleRightSidebarDrag. The drag hook lives here and not in the handle, so a drag goes on when
 * the state changes and the handle disappears.
 */
import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import {
  handleRightSidebarDrag,
  handleSidebarDragEnd,
  handleSidebarDragStart,
  rightSidebarStateAtom,
  rightSidebarWidthAtom,
} from '#renderer/features/layout/layout.ts';
import { ResizeHandle } from '#renderer/features/layout/resizing/resize-handle.tsx';
import { useColumnDrag } from '#renderer/features/layout/resizing/use-column-drag.ts';
import styles from './columns.module.css';

/** The column of the chat, which takes all the room where no document stands beside it. */
export function RightSidebar({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  const state = useAtomValue(rightSidebarStateAtom);
  const width = useAtomValue(rightSidebarWidthAtom);
  const { isDragging, startDrag } = useColumnDrag({
    name: 'right-sidebar-resize',
    onStart: handleSidebarDragStart,
    // The column ends at the window's right edge, so its width is what lies right of the pointer:
    // 1600 - 1210 = 390.
    onMove: ({ clientX }) => handleRightSidebarDrag(window.innerWidth - clientX),
    onEnd: handleSidebarDragEnd,
  });
  // A minimized column stays rendered until the drag ends. The handle's value is the edge's place
  // from the left: a width of 400 in 1600 gives 75. A step to the right therefore makes the column
  // narrower.
  return (
    <aside
      role={state === 'maximized' ? 'main' : undefined}
      aria-label={t('navigation.chat')}
      className={styles.rightSidebar}
      data-state={state}
      hidden={state === 'minimized' && !isDragging}
      style={state === 'maximized' ? undefined : { width }}
    >
      {state === 'normal' && (
        <ResizeHandle
          label={t('columns.resizeChat')}
          side="left"
          active={isDragging}
          onMouseDown={startDrag}
          value={100 - (width / window.innerWidth) * 100}
          onStep={(pixels) => handleRightSidebarDrag(width - pixels)}
        />
      )}
      {children}
    </aside>
  );
}
