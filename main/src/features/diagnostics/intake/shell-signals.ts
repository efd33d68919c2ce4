import { app, type IpcMainEvent, ipcMain, type RenderProcessGoneDetails, type WebContents } from 'electron';
import { isTrustedSender } from '#main/core/ipc/trusted-sender.ts';
import { DIAGNOSTICS_LOG_BATCH_CHANNEL } from '#shared/ipc/contract.ts';
import type { DiagnosticsServiceDependencies } from '../service.ts';

/** The pages' log batches. At most one service takes them. */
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

/** What tells that a process is in trouble. The exception is only observed here, never handled. */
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
