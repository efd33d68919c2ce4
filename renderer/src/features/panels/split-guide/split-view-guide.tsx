import { Columns2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import styles from './split-view-guide.module.css';

export function SplitViewGuide() {
  const { t } = useTranslation('content');
  return (
    <div className={styles.guide}>
      <Columns2 size={24} strokeWidth={1.5} aria-hidden="true" />
      <h2>{t('mainContent.splitViewGuideTitle')}</h2>
      <p>{t('mainContent.splitViewGuideDescription')}</p>
      <h3>{t('mainContent.splitViewGuideListTitle')}</h3>
      <ul>
        <li>{t('mainContent.splitViewGuideDragTip')}</li>
        <li>{t('mainContent.splitViewGuideContextTip')}</li>
        <li>{t('mainContent.splitViewGuideAutoCloseTip')}</li>
      </ul>
    </div>
  );
}
