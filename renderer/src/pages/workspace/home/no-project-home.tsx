import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { projectActions } from '../project/project-actions.ts';
import styles from './home.module.css';

export function NoProjectHome() {
  const { t } = useTranslation('content');
  return (
    <div className={styles.home}>
      <h1>{t('mainContent.selectFolderPrompt')}</h1>
      <p>{t('mainContent.folderDescription')}</p>
      <Button variant="primary" onClick={() => void projectActions.openFolderDialog()}>
        {t('mainContent.selectFolderFromComputer')}
      </Button>
    </div>
  );
}
