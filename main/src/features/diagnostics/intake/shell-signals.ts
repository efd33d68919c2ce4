import { app, type IpcMainEvent, ipcMain, type RenderProcessGoneDetails, type WebContents } from 'electron';
import { isTrustedSender } from '#main/core/ipc/trusted-sender.ts';
import { DIAGNOSTICS_LOG_BATCH_CHANNEL } from '#shared/ipc/contract.ts';
import type { GonePage } from './crash-records.ts';

type Register<Argument> = (listener: (argument: Argument) => void) => () => void;

export interface RendererBatchMessage {
  batch: unknown;
  senderId?: number;
}

export interface RendererBatches {
  registerRendererBatchHandler: Register<RendererBatchMessage>;
}

export interface RuntimeEvents {
  onUncaughtExceptionMonitor: Register<unknown>;
  onUnhandledRejection: Register<unknown>;
  onRenderProcessGone: Register<GonePage>;
}

/** Log batches of pages. Supports a single listener. */
export const rendererBatches: RendererBatches = {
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
export const runtimeEvents: RuntimeEvents = {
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
