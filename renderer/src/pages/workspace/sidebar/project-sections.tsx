import { useAtomValue } from 'jotai';
import { Plus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { DocumentProcessingStatus } from '#renderer/features/document-sync/status/document-processing-status.tsx';
import { ProjectFileTree } from '#renderer/features/document-sync/tree/project-file-tree.tsx';
import { openSettings } from '#renderer/features/layout/is-settings-open.ts';
import { hasActiveProjectAtom } from '#renderer/features/project/project.ts';
import { isEmptyFolderAtom, scopeGroupModeEnabledAtom } from '#renderer/features/project/scope-groups.ts';
import { ScopeGroupSection } from '#renderer/features/scope-groups/scope-group-section.tsx';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { HeldUploadsNotice } from '../project/folder-state/held-uploads-notice.tsx';
import { ProjectHeader } from '../project/header/project-header.tsx';
import { OpenFolderButton } from '../project/open-folder-button.tsx';
import { projectActions } from '../project/project-actions.ts';
import { CanvasListSection } from './canvas-list-section.tsx';
import styles from './sidebar.module.css';

/** The open folder and what is in it. */
export function ProjectSections() {
  const hasProject = useAtomValue(hasActiveProjectAtom);
  return (
    <div className={styles.sections}>
      <ProjectHeader />
      {hasProject ? <ProjectFiles /> : <NoFolder />}
    </div>
  );
}

function ProjectFiles() {
  const isEmptyFolder = useAtomValue(isEmptyFolderAtom);
  const isGroupMode = useAtomValue(scopeGroupModeEnabledAtom);
  return (
    <>
      <ErrorBoundary name="processing-status">
        <HeldUploadsNotice>
          <DocumentProcessingStatus onOpenNotificationSettings={openSettings} />
        </HeldUploadsNotice>
      </ErrorBoundary>
      <ErrorBoundary name="file-tree">
        {isGroupMode ? <ScopeGroupSection /> : isEmptyFolder ? <NoFiles /> : <ProjectFileTree />}
      </ErrorBoundary>
      <ErrorBoundary name="canvas-list">
        <CanvasListSection />
      </ErrorBoundary>
    </>
  );
}

function NoFolder() {
  return (
    <div className={styles.block}>
      <OpenFolderButton />
    </div>
  );
}

function NoFiles() {
  const { t } = useTranslation();
  return (
    <div className={styles.block}>
      <p>{t('emptyFolder')}</p>
      <Button wide onClick={() => void projectActions.openCurrentProjectFolder()}>
        <Plus size={16} aria-hidden="true" />
        {t('addFiles')}
      </Button>
    </div>
  );
}
