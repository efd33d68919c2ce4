/*
 * Stands in for a preview still being made; the status role lets screen readers announce the text.
 */
import { useTranslation } from 'react-i18next';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import styles from './artifact-preview.module.css';

export function ArtifactPreviewLoading() {
  const { t } = useTranslation('viewers');
  return (
    <div role="status" className={styles.message}>
      <Pending />
      <p>{t('preparingPreview')}</p>
    </div>
  );
}
