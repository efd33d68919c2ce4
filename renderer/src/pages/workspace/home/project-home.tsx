import { useTranslation } from 'react-i18next';
import styles from './home.module.css';

export function ProjectHome() {
  const { t } = useTranslation('content');
  return (
    <div className={styles.home}>
      <h1>{t('mainContent.searchPrompt')}</h1>
    </div>
  );
}
