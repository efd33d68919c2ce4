import type { BrowserWindow } from 'electron';

/** A minimised window does not come up by focus alone. */
export function focusWindow(window: BrowserWindow): void {
  if (window.isMinimized()) window.restore();
  window.focus();
}
