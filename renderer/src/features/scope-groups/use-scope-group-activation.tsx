/*
 * Switches the active group, with a question first if local jobs are running. A request either
 * takes effect at once or waits in `pendingId`, whose being set is also what opens the dialog. The
 * caller has to render `confirmation`, or the question is never seen.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { hasLocalJobs } from '#renderer/features/document-sync/busy-state.ts';
import { useOnceIdle } from '#renderer/features/document-sync/use-once-idle.ts';
import { activeScopeGroupIdAtom } from '#renderer/features/project/scope-groups.ts';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { scopeGroupActions } from './scope-group-actions.ts';

/** Makes a group the active one, or none when it is that already; asks where this would interrupt work. */
export function useScopeGroupActivation() {
  const { t } = useTranslation();
  /** Null: no group shall be active. */
  const [pendingId, setPendingId] = useState<number | null>();

  const requestActivate = async (id: number) => {
    // Asking for the active group switches it off: with 3 active, a request for 3 wants null.
    const wantedId = id === pageStore.get(activeScopeGroupIdAtom) ? null : id;
    if (await hasLocalJobs()) setPendingId(wantedId);
    else scopeGroupActions.setActive(wantedId);
  };
  const activate = () => {
    // Null has to pass here, as it means that no group shall be active; only undefined means that
    // nothing is pending.
    if (pendingId !== undefined) scopeGroupActions.setActive(pendingId);
    setPendingId(undefined);
  };
  // The same step as the confirm button. Clearing `pendingId` ends both the wait and the dialog.
  useOnceIdle(pendingId !== undefined, activate);
  const confirmation = (
    <ConfirmDialog
      open={pendingId !== undefined}
      onOpenChange={() => setPendingId(undefined)}
      title={t('scopeGroup.switchConfirm.processingTitle')}
      description={t('scopeGroup.switchConfirm.processingDescription')}
      cancelButtonText={t('scopeGroup.switchConfirm.cancel')}
      confirmButtonText={t('scopeGroup.switchConfirm.confirm')}
      confirmButtonVariant="danger"
      onConfirm={activate}
    />
  );
  return { requestActivate, confirmation };
}
