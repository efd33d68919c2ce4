import { useAtom, useSetAtom } from 'jotai';
import { useTranslation } from 'react-i18next';
import { pendingSwitchBusyStateAtom, pendingSwitchPathAtom } from '#renderer/features/page-values/project.ts';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { projectActions } from '../project/project-actions.ts';

/** Asked before another folder cuts off the present one's documents on their way to the service. */
export function ProjectSwitchConfirmationDialog() {
  const { t } = useTranslation();
  const [path, setPath] = useAtom(pendingSwitchPathAtom);
  const setBusyState = useSetAtom(pendingSwitchBusyStateAtom);
  const forget = () => {
    setPath(null);
    setBusyState(null);
  };
  return (
    <ConfirmDialog
      open={path !== null}
      onOpenChange={forget}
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
