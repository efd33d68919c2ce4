/*
 * Asks before switching to another project folder while a switch is pending. The pending path in
 * the atom is the open state: null means closed. Confirming and the idle hook share one callback,
 * so the switch takes the same way whether the user agrees or the hook calls it.
 */
import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { useOnceIdle } from '#renderer/features/document-sync/use-once-idle.ts';
import { pendingSwitchPathAtom } from '#renderer/features/project/project.ts';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { projectActions } from '../project/project-actions.ts';

/** Asked before another folder cuts off the present one's documents on their way to the service. */
export function ProjectSwitchConfirmationDialog() {
  const { t } = useTranslation();
  const path = useAtomValue(pendingSwitchPathAtom);
  // The path is null while nothing is pending, and then there is nothing to execute.
  const goOn = () => {
    if (path !== null) void projectActions.executePendingSwitch(path);
  };
  useOnceIdle(path !== null, goOn);
  return (
    <ConfirmDialog
      open={path !== null}
      onOpenChange={projectActions.forgetPendingSwitch}
      title={t('switchConfirm.title')}
      description={t('switchConfirm.description')}
      cancelButtonText={t('switchConfirm.cancel')}
      confirmButtonText={t('switchConfirm.confirm')}
      confirmButtonVariant="danger"
      onConfirm={goOn}
    />
  );
}
