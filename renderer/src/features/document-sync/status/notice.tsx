/*
 * Shows a notice until its user has dismissed it once. On mount an effect checks the stored mark
 * and then loads the notification setting; until that answers, nothing is drawn. A setting of
 * 'off' keeps the notice closed without storing the mark, so a later mount asks again. Both
 * buttons go through `dismiss`, which stores it.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import { loadProcessingNotificationSetting } from '../documents/notification-setting.ts';
import styles from './notice.module.css';

const SHOWN_KEY = 'torvan_sync_completed_notice_shown';

interface ProcessingNotificationNoticeProps {
  onOpenSettings?(): void;
}

/** Explains once that a notification will come when processing is complete. */
export function ProcessingNotificationNotice({ onOpenSettings }: ProcessingNotificationNoticeProps) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    if (readLocally(SHOWN_KEY) === 'true') return;
    // The setting may arrive after the component is gone; this keeps the late answer from touching
    // its state.
    let isHere = true;
    void loadProcessingNotificationSetting().then((setting) => isHere && setIsOpen(setting !== 'off'));
    return () => {
      isHere = false;
    };
  }, []);

  if (!isOpen) return null;
  const dismiss = () => {
    setIsOpen(false);
    keepLocally(SHOWN_KEY, 'true');
  };
  return (
    <aside className={styles.notice} data-ui="processing-notification-notice.root">
      <h3>{t('processingNotificationNotice.title')}</h3>
      <p>{t('processingNotificationNotice.body')}</p>
      <footer>
        <Button size="small" onClick={dismiss}>
          {t('processingNotificationNotice.confirm')}
        </Button>
        {onOpenSettings && (
          <Button
            size="small"
            variant="ghost"
            onClick={() => {
              // Comes first, so that the mark is stored whatever the callback does, even if it
              // throws.
              dismiss();
              onOpenSettings();
            }}
          >
            {t('processingNotificationNotice.openSettings')}
          </Button>
        )}
      </footer>
    </aside>
  );
}
