import type { BrowserWindow } from 'electron';

/** A page that crashes again within this time is not reloaded, to avoid a loop. */
const MIN_UPTIME_MS = 30_000;

/** Reloads a crashed page, which would otherwise stay blank. */
export function reloadCrashedPage(window: BrowserWindow): void {
  let revivedAt = Number.NEGATIVE_INFINITY;
  window.webContents.on('render-process-gone', (_event, { reason }) => {
    if (reason === 'clean-exit' || window.isDestroyed()) return;
    if (performance.now() - revivedAt < MIN_UPTIME_MS) return;
    revivedAt = performance.now();
    window.webContents.reload();
  });
}
