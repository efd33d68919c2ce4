import { app, type IpcMainEvent, ipcMain, type RenderProcessGoneDetails, type WebContents } from 'electron';
import { isTrustedSender } from '#main/core/ipc/trusted-sender.ts';
import { DIAGNOSTICS_LOG_BATCH_CHANNEL } from '#shared/ipc/contract.ts';
import type { DiagnosticsServiceDependencies } from '../service.ts';

/** Log batches of pages. Supports a single listener. */
export const rendererBatches: DiagnosticsServiceDependencies['ipc'] = {
  registerRendererBatchHandler(handler) {
    const listener = (event: IpcMainEvent, batch: unknown) => {
      if (isTrustedSender(event)) handler({ batch, senderId: event.sender.id });
    };
    ipcMain.removeAllListeners(DIAGNOSTICS_LOG_BATCH_CHANNEL);
    ipcMain.on(DIAGNOSTICS_LOG_BATCH_CHANNEL, listener);
    return () => ipcMain.off(DIAGNOSTICS_LOG_BATCH_CHANNEL, listener);
  },
};

/**
 * Crashes and uncaught errors. Observes exceptions only (`uncaughtExceptionMonitor`), so that they still end
 * the process.
 */
export const runtimeEvents: DiagnosticsServiceDependencies['runtimeEvents'] = {
  onUncaughtExceptionMonitor(listener) {
    process.on('uncaughtExceptionMonitor', listener);
    return () => process.off('uncaughtExceptionMonitor', listener);
  },
  onUnhandledRejection(listener) {
    process.on('unhandledRejection', listener);
    return () => process.off('unhandledRejection', listener);
  },
  onRenderProcessGone(listener) {
    const report = (_event: unknown, { id }: WebContents, { reason, exitCode }: RenderProcessGoneDetails) =>
      listener({ pageId: id, reason, exitCode });
    app.on('render-process-gone', report);
    return () => app.off('render-process-gone', report);
  },
};
