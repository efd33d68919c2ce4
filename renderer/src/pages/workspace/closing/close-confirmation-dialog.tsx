/*
 * Asks the user whether to close although work is still under way. The main process opens and
 * withdraws the question through two listeners, and the answer goes back through the window API.
 * Whether the dialog is open is kept apart from the request, so the request's texts remain when
 * the question is withdrawn.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import type { CloseConfirmationRequest } from '#shared/ipc/namespaces/window.ts';

const noRequest: CloseConfirmationRequest = {
  type: 'window',
  busyState: { isScanning: false, hasLocalJobs: false },
};

/** Asked before closing cuts off documents on their way to the service. */
export function CloseConfirmationDialog() {
  const { t } = useTranslation();
  const [isAsking, setAsking] = useState(false);
  const [{ type, busyState }, setRequest] = useState(noRequest);

  // The listeners are set once, on mounting, and both are taken off again on unmounting.
  useEffect(() => {
    const { setListener } = window.torvan.window;
    const stops = [
      setListener('requestCloseConfirmation', (request) => {
        setRequest(request);
        setAsking(true);
      }),
      setListener('withdrawCloseConfirmation', () => setAsking(false)),
    ];
    return () => stops.forEach((stop) => void stop());
  }, []);

  const { forceClose, forceQuitAll, cancelClose } = window.torvan.window;
  // The scanning texts fit only when no local jobs are open: with isScanning and hasLocalJobs both
  // true, the general texts are shown.
  const isOnlyScanning = busyState.isScanning && !busyState.hasLocalJobs;
  return (
    <ConfirmDialog
      open={isAsking}
      onOpenChange={setAsking}
      title={t(isOnlyScanning ? 'closeConfirm.scanningTitle' : 'closeConfirm.title')}
      description={t(isOnlyScanning ? 'closeConfirm.scanningDescription' : 'closeConfirm.description')}
      cancelButtonText={t('closeConfirm.cancel')}
      confirmButtonText={t('closeConfirm.confirm')}
      confirmButtonVariant="danger"
      onConfirm={() => void (type === 'window' ? forceClose() : forceQuitAll())}
      onCancel={() => void cancelClose()}
    />
  );
}
