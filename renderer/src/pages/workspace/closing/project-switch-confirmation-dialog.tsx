import { useAtomValue } from 'jotai';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { localJobProgressAtom } from '#renderer/features/page-values/documents.ts';
import { pendingSwitchPathAtom } from '#renderer/features/page-values/project.ts';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { projectActions } from '../project/project-actions.ts';

/** Asked before another folder cuts off the present one's documents on their way to the service. */
export function ProjectSwitchConfirmationDialog() {
  const { t } = useTranslation();
  const path = useAtomValue(pendingSwitchPathAtom);
  const progress = useAtomValue(localJobProgressAtom);
  useEffect(() => {
    if (path !== null && progress.size === 0) void projectActions.executePendingSwitchIfIdle();
  }, [path, progress]);
  return (
    <ConfirmDialog
      open={path !== null}
      onOpenChange={projectActions.forgetPendingSwitch}
      title={t('switchConfirm.title')}
      description={t('switchConfirm.description')}
      cancelButtonText={t('switchConfirm.cancel')}
      confirmButtonText={t('switchConfirm.confirm')}
      confirmButtonVariant="danger"
      onConfirm={() => {
        if (path !== null) void projectActions.executePendingSwitch(path);
      }}
    />
  );
}
