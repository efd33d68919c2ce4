import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { projectActions } from '../project/project-actions.ts';
import styles from './home.module.css';

export function EmptyFolderGuide() {
  const { t } = useTranslation('content');
  return (
    <div className={styles.home}>
      <h1>{t('mainContent.emptyFolderAddTitle')}</h1>
      <p>{t('mainContent.emptyFolderAddDescription')}</p>
      <Button variant="primary" onClick={() => void projectActions.openCurrentProjectFolder()}>
        {t('mainContent.addFiles')}
      </Button>
    </div>
  );
}
