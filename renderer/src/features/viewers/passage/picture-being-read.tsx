import { useTranslation } from 'react-i18next';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import styles from './notice.module.css';

/** Shown during text recognition, which takes seconds. */
export function PictureBeingRead() {
  const { t } = useTranslation('viewers');
  return (
    <p role="status" className={styles.notice}>
      <Spinner />
      {t('imageCitationLoading')}
    </p>
  );
}
