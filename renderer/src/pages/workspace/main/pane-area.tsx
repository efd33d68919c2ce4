import { useAtomValue } from 'jotai';
import { type CSSProperties, type ReactNode, type RefObject, useRef } from 'react';
import { leftSidebarStateAtom } from '#renderer/features/layout/layout.ts';
import { isSplitViewAtom } from '#renderer/features/panels/panels.ts';
import { SplitViewButton } from '#renderer/features/panels/split-guide/split-view-button.tsx';
import { WorkspacePane } from '#renderer/features/panels/workspace-pane.tsx';
import { LeftSidebarExpandButton } from '../columns/left-sidebar-expand-button.tsx';
import { BrowserOpenButton } from '../home/browser-open-button.tsx';
import { WorkspaceModeToggle } from '../modes/workspace-mode-toggle.tsx';
import styles from './pane-area.module.css';
import { ShowChatButton } from './show-chat-button.tsx';
import { SplitDivider } from './split-divider.tsx';
import { splitRatioAtom } from './split-ratio.ts';

/** One pane, or two with a divider between them. */
export function PaneArea() {
  const gridRef = useRef<HTMLDivElement>(null);
  const isSplit = useAtomValue(isSplitViewAtom);
  const isSidebarMinimized = useAtomValue(leftSidebarStateAtom) === 'minimized';
  return (
    <div className={styles.area}>
      <PaneGrid gridRef={gridRef} isSplit={isSplit}>
        <WorkspacePane
          pane="main"
          headerLeft={isSidebarMinimized && <LeftSidebarExpandButton />}
          headerRight={
            <>
              <WorkspaceModeToggle />
              <BrowserOpenButton />
              {!isSplit && (
                <>
                  <SplitViewButton />
                  <ShowChatButton />
                </>
              )}
            </>
          }
        />
        {isSplit && (
          <>
            <SplitDivider containerRef={gridRef} />
            <WorkspacePane
              pane="sub"
              headerRight={
                <>
                  <BrowserOpenButton />
                  <ShowChatButton />
                </>
              }
            />
          </>
        )}
      </PaneGrid>
    </div>
  );
}

interface PaneGridProps {
  gridRef: RefObject<HTMLDivElement | null>;
  isSplit: boolean;
  children: ReactNode;
}

/** Apart from what it holds: while the divider is dragged, only the widths change. */
function PaneGrid({ gridRef, isSplit, children }: PaneGridProps) {
  const ratio = useAtomValue(splitRatioAtom);
  return (
    <div
      ref={gridRef}
      className={styles.panes}
      data-split={isSplit || undefined}
      style={{ '--ratio': ratio } as CSSProperties}
    >
      {children}
    </div>
  );
}
