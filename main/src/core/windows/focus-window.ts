import type { BrowserWindow } from 'electron';

/** Focusing alone does not restore a minimised window. */
export function focusWindow(window: BrowserWindow): void {
  if (window.isMinimized()) window.restore();
  window.focus();
}
