import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { projectActions } from '../project/project-actions.ts';
import { FolderDropZone } from './connect/folder-drop-zone.tsx';
import { NewFolderDialog } from './connect/new-folder-dialog.tsx';
import styles from './home.module.css';

const openProject = (path: string) => void projectActions.openProject(path);

/** The ways to a first folder. */
export function NoProjectHome() {
  const { t } = useTranslation('content');
  const [isNaming, setIsNaming] = useState(false);
  return (
    <div className={styles.home}>
      <h1>{t('mainContent.selectFolderPrompt')}</h1>
      <p>{t('mainContent.folderDescription')}</p>
      <FolderDropZone
        onBrowseClick={() => void projectActions.openFolderDialog()}
        onFolderSelected={openProject}
      />
      <Button variant="ghost" onClick={() => setIsNaming(true)}>
        <Plus size={16} aria-hidden="true" />
        {t('mainContent.startWithNewFolder')}
      </Button>
      <NewFolderDialog open={isNaming} onOpenChange={setIsNaming} onFolderCreated={openProject} />
    </div>
  );
}
