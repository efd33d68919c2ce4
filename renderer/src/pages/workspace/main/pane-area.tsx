import { useAtomValue } from 'jotai';
import { PanelRight } from 'lucide-react';
import { type CSSProperties, type ReactNode, type RefObject, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { BrowserOpenButton } from '#renderer/features/browser/browser-open-button.tsx';
import { leftSidebarStateAtom, rightSidebarStateAtom, showChat } from '#renderer/features/layout/layout.ts';
import { isSplitViewAtom } from '#renderer/features/panels/panels.ts';
import { SplitViewButton } from '#renderer/features/panels/split-guide.tsx';
import { WorkspacePane } from '#renderer/features/panels/workspace-pane.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { LeftSidebarExpandButton } from '../columns/left-sidebar-expand-button.tsx';
import { WorkspaceModeToggle } from '../modes/workspace-mode-toggle.tsx';
import styles from './pane-area.module.css';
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

/** The way back to a chat that was closed, or for which the window has no room. */
function ShowChatButton() {
  const { t } = useTranslation();
  if (useAtomValue(rightSidebarStateAtom) !== 'minimized') return null;
  return <IconButton label={t('columns.showChat')} icon={<PanelRight size={16} />} onClick={showChat} />;
}
