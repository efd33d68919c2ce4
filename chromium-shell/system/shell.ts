import { spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { isHeadless } from '../browser/running-browser.ts';

/** Opens links, files and folders with the desktop's programs, if there is a desktop. */
export const shell = {
  async openExternal(url: string): Promise<void> {
    open(new URL(url).href);
  },

  /** Answers an error message, or an empty text on success. */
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
