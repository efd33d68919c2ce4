import type { BrowserWindow } from 'electron';

/** A page that crashes again so soon would do so for ever. */
const SHORTEST_LIFE_MS = 30_000;

/** Loads a page anew that has crashed: what stays otherwise is an empty window. */
export function reviveCrashedPage(window: BrowserWindow): void {
  let revivedAt = Number.NEGATIVE_INFINITY;
  window.webContents.on('render-process-gone', (_event, { reason }) => {
    if (reason === 'clean-exit' || window.isDestroyed()) return;
    if (performance.now() - revivedAt < SHORTEST_LIFE_MS) return;
    revivedAt = performance.now();
    window.webContents.reload();
  });
}
