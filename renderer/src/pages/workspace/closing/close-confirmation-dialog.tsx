import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useConfirmDialog } from '#renderer/shared/components/dialogs/use-confirm-dialog.tsx';
import type { CloseConfirmationRequest } from '#shared/ipc/namespaces/window.ts';

const noRequest: CloseConfirmationRequest = {
  type: 'window',
  busyState: { isScanning: false, hasLocalJobs: false },
};

/** Asked before closing cuts off documents on their way to the service. */
export function CloseConfirmationDialog() {
  const { t } = useTranslation();
  const { openConfirmDialog, closeConfirmDialog, ConfirmDialog } = useConfirmDialog();
  const [{ type, busyState }, setRequest] = useState(noRequest);

  useEffect(() => {
    const { setListener } = window.torvan.window;
    const stops = [
      setListener('requestCloseConfirmation', (request) => {
        setRequest(request);
        openConfirmDialog();
      }),
      setListener('withdrawCloseConfirmation', closeConfirmDialog),
    ];
    return () => stops.forEach((stop) => void stop());
  }, [openConfirmDialog, closeConfirmDialog]);

  const { forceClose, forceQuitAll, cancelClose } = window.torvan.window;
  const isOnlyScanning = busyState.isScanning && !busyState.hasLocalJobs;
  return (
    <ConfirmDialog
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
