import { useAtomValue } from 'jotai';
import { BrowserOpenButton } from '#renderer/features/browser/browser-open-button.tsx';
import { leftSidebarStateAtom, rightSidebarStateAtom } from '#renderer/features/layout/layout.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { hasActiveProjectAtom, isProjectLoadingAtom } from '#renderer/features/project/project.ts';
import { isEmptyFolderAtom } from '#renderer/features/project/scope-groups.ts';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { LeftSidebarExpandButton } from '../columns/left-sidebar-expand-button.tsx';
import { EmptyFolderGuide } from '../home/empty-folder-guide.tsx';
import { NoProjectHome } from '../home/no-project-home.tsx';
import { ProjectHome } from '../home/project-home.tsx';
import { ProjectLoadingState } from '../home/project-loading-state.tsx';
import { WorkspaceModeToggle } from '../modes/workspace-mode-toggle.tsx';
import { PaneArea } from './pane-area.tsx';
import styles from './workspace-main.module.css';

/** Between the sidebar and the chat: the documents, or what leads to them. */
export function WorkspaceMain() {
  const isHidden = useAtomValue(rightSidebarStateAtom) === 'maximized';
  return (
    <main className={styles.main} hidden={isHidden}>
      <ErrorBoundary name="workspace-main">
        <WorkspaceMainContent />
      </ErrorBoundary>
    </main>
  );
}

function WorkspaceMainContent() {
  const hasNoPanels = useAtomValue(hasNoPanelsAtom);
  const isLoading = useAtomValue(isProjectLoadingAtom);
  const hasProject = useAtomValue(hasActiveProjectAtom);
  const isEmptyFolder = useAtomValue(isEmptyFolderAtom);
  const isSidebarMinimized = useAtomValue(leftSidebarStateAtom) === 'minimized';
  // Scheduled jobs can be looked at without a folder.
  if (!isLoading && !hasNoPanels) return <PaneArea />;
  return (
    <>
      {isSidebarMinimized && (
        <header data-ui="workspace-main.header" className={styles.header}>
          <LeftSidebarExpandButton />
        </header>
      )}
      <div className={styles.screen}>
        {!isLoading && (
          <div className={styles.corner}>
            {hasProject && <BrowserOpenButton />}
            <WorkspaceModeToggle />
          </div>
        )}
        {isLoading ? (
          <ProjectLoadingState />
        ) : !hasProject ? (
          <NoProjectHome />
        ) : isEmptyFolder ? (
          <EmptyFolderGuide />
        ) : (
          <ProjectHome />
        )}
      </div>
    </>
  );
}
