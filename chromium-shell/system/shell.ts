import { spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { isHeadless } from '../browser/running-browser.ts';

/** Hands links, files and folders to the desktop where there is one. */
export const shell = {
  async openExternal(url: string): Promise<void> {
    open(new URL(url).href);
  },

  /** Answers with the reason if it does not open. */
  async openPath(filePath: string): Promise<string> {
    if (!(await stat(filePath).catch(() => null))) return 'Failed to open path';
    open(filePath);
    return '';
  },

  showItemInFolder(filePath: string): void {
    open(path.dirname(filePath));
  },
};

function open(target: string): void {
  if (isHeadless()) return;
  const opener = spawn('xdg-open', [target], { detached: true, stdio: 'ignore' });
  opener.once('error', () => console.log(`Nothing here opens ${target}`));
  opener.unref();
}
