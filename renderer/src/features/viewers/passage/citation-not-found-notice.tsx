import { Info } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import styles from './notice.module.css';

/** Says why nothing is marked in a document that was opened for its passage. */
export function CitationNotFoundNotice() {
  const { t } = useTranslation('viewers');
  return (
    <p role="status" className={styles.notice}>
      <Info size={16} aria-hidden="true" />
      {t('citationNotFound')}
    </p>
  );
}
