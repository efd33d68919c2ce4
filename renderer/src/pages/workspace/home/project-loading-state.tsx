import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { folderProblems } from '#renderer/features/project/folder-problem.ts';
import {
  folderStateAtom,
  projectLoadFailedAtom,
  projectPathAtom,
} from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { lookAtFolder } from '../project/folder-state/watch-folder-state.ts';
import { projectActions } from '../project/project-actions.ts';
import styles from './home.module.css';

/** Until the service knows the folder. */
export function ProjectLoadingState() {
  const { t } = useTranslation('project');
  if (useAtomValue(projectLoadFailedAtom)) return <ProjectLoadFailed />;
  return (
    <div role="status" className={`${styles.home} ${styles.pending}`}>
      <Spinner size={20} />
      <h1>{t('projectLoading')}</h1>
      <p>{t('projectLoadingDesc')}</p>
    </div>
  );
}

function ProjectLoadFailed() {
  const { t } = useTranslation(['project', 'errors', 'common']);
  const folderState = useAtomValue(folderStateAtom);
  const path = useAtomValue(projectPathAtom);
  const problem =
    folderState === 'readable'
      ? ({ title: 'projectLoadFailed', description: 'projectLoadFailedDesc' } as const)
      : folderProblems[folderState];
  const retry = () => {
    void projectActions.updateProjectIdFromProjectPath();
    void lookAtFolder();
  };
  return (
    <div role="alert" className={styles.home}>
      <AlertIcon size={20} />
      <h1>{t(problem.title)}</h1>
      <p>{t(problem.description)}</p>
      <p className={styles.path}>{path}</p>
      <div className={styles.actions}>
        <Button onClick={() => void projectActions.openFolderDialog()}>{t('common:openFolder')}</Button>
        <Button variant="primary" onClick={retry}>
          {t('common:retry')}
        </Button>
      </div>
    </div>
  );
}
