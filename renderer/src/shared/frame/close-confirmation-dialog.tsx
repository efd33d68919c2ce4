import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { joinStops } from '#renderer/shared/join-stops.ts';
import type { CloseConfirmationRequest } from '#shared/ipc/namespaces/window.ts';

const noRequest: CloseConfirmationRequest = {
  type: 'window',
  busyState: { isScanning: false, hasLocalJobs: false },
  isAgentWorking: false,
};

/** Asked before closing cuts off documents on their way to the service, or the coding agent. */
export function CloseConfirmationDialog() {
  const { t } = useTranslation();
  const [isAsking, setAsking] = useState(false);
  const [{ type, busyState, isAgentWorking }, setRequest] = useState(noRequest);

  useEffect(() => {
    const { setListener } = window.torvan.window;
    const stops = [
      setListener('requestCloseConfirmation', (request) => {
        setRequest(request);
        setAsking(true);
      }),
      setListener('withdrawCloseConfirmation', () => setAsking(false)),
    ];
    return joinStops(stops);
  }, []);

  const { forceClose, forceQuitAll, cancelClose } = window.torvan.window;
  const isOnlyScanning = busyState.isScanning && !busyState.hasLocalJobs;
  const [title, description] = isAgentWorking
    ? (['closeConfirm.agentTitle', 'closeConfirm.agentDescription'] as const)
    : isOnlyScanning
      ? (['closeConfirm.scanningTitle', 'closeConfirm.scanningDescription'] as const)
      : (['closeConfirm.title', 'closeConfirm.description'] as const);
  return (
    <ConfirmDialog
      open={isAsking}
      onOpenChange={setAsking}
      title={t(title)}
      description={t(description)}
      cancelButtonText={t('closeConfirm.cancel')}
      confirmButtonText={t('closeConfirm.confirm')}
      confirmButtonVariant="danger"
      onConfirm={() => void (type === 'window' ? forceClose() : forceQuitAll())}
      onCancel={() => void cancelClose()}
    />
  );
}
