import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { projectLoadFailedAtom } from '#renderer/features/page-values/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { projectActions } from '../project/project-actions.ts';
import styles from './home.module.css';

export function ProjectLoadingState() {
  const { t } = useTranslation(['project', 'common']);
  if (useAtomValue(projectLoadFailedAtom)) {
    return (
      <div role="alert" className={styles.home}>
        <h1>{t('projectLoadFailed')}</h1>
        <p>{t('projectLoadFailedDesc')}</p>
        <Button onClick={() => void projectActions.updateProjectIdFromProjectPath()}>
          {t('common:retry')}
        </Button>
      </div>
    );
  }
  return (
    <div className={styles.home}>
      <h1>{t('projectLoading')}</h1>
      <p>{t('projectLoadingDesc')}</p>
    </div>
  );
}
