import { useAtomValue } from 'jotai';
import { Bell } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { leftSidebarStateAtom } from '#renderer/features/page-values/layout.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import { keepLocally, readLocally } from '#renderer/shared/keep-locally.ts';
import { loadProcessingNotificationSetting } from '../documents/notification-setting.ts';
import styles from './notice.module.css';

const SHOWN_KEY = 'torvan_sync_completed_notice_shown';

interface ProcessingNotificationNoticeProps {
  anchorRef: RefObject<HTMLElement | null>;
  onOpenSettings?(): void;
}

/** Says once that nobody has to wait in front of the screen. */
export function ProcessingNotificationNotice({
  anchorRef,
  onOpenSettings,
}: ProcessingNotificationNoticeProps) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  // What it stands beside may be out of sight.
  const isSidebarOpen = useAtomValue(leftSidebarStateAtom) === 'open';

  useEffect(() => {
    if (readLocally(SHOWN_KEY) === 'true') return;
    let isHere = true;
    void loadProcessingNotificationSetting().then((setting) => isHere && setIsOpen(setting !== 'off'));
    return () => {
      isHere = false;
    };
  }, []);

  const dismiss = () => {
    setIsOpen(false);
    keepLocally(SHOWN_KEY, 'true');
  };
  const title = t('processingNotificationNotice.title');
  return (
    <Popover
      persistent
      open={isOpen && isSidebarOpen}
      side="right"
      offset={10}
      triggerRef={anchorRef}
      label={title}
      onClose={dismiss}
    >
      <div className={styles.notice} data-ui="processing-notification-notice.root">
        <Bell size={16} aria-hidden="true" />
        <h3>{title}</h3>
        <p>{t('processingNotificationNotice.body')}</p>
        <footer>
          {onOpenSettings && (
            <Button
              size="small"
              onClick={() => {
                dismiss();
                onOpenSettings();
              }}
            >
              {t('processingNotificationNotice.openSettings')}
            </Button>
          )}
          <Button size="small" onClick={dismiss}>
            {t('processingNotificationNotice.confirm')}
          </Button>
        </footer>
      </div>
    </Popover>
  );
}
