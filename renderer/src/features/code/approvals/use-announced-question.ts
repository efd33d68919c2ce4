import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { readSetting } from '#renderer/shared/config/page-config.ts';
import { baseName } from '#renderer/shared/paths.ts';

interface AnnouncedQuestion {
  /** The id of the request that waits for an answer. */
  id: string | undefined;
  projectPath: string;
  isOnView: boolean;
  onShow?(): void;
}

/**
 * Tells users of a waiting request: with a notification if the window isn't focused, and with a toast if the session
 * isn't on view.
 */
export function useAnnouncedQuestion({ id, projectPath, isOnView, onShow }: AnnouncedQuestion): void {
  const { t } = useTranslation('browser');
  const notify = useEffectEvent(async (key: string) => {
    if (!(await readSetting('notification.approval'))) return;
    const title = t('notification.approvalTitle');
    void window.torvan.app.showNotification(title, baseName(projectPath), key);
  });
  const showToast = useEffectEvent((toastId: string) => {
    toast.info(t('notification.approvalTitle'), {
      id: toastId,
      duration: Number.POSITIVE_INFINITY,
      action: { label: t('bar.showApproval'), onClick: () => onShow?.() },
    });
  });

  useEffect(() => {
    if (id !== undefined && !document.hasFocus()) void notify(`code-question:${id}`);
  }, [id]);
  useEffect(() => {
    if (id === undefined || isOnView) return;
    const toastId = `code-question:${id}`;
    showToast(toastId);
    return () => void toast.dismiss(toastId);
  }, [id, isOnView]);
}
