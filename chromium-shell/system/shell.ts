import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { isHeadless } from '../browser/running-browser.ts';

/** What opens a link may run on as long as its window does, and then it has opened it. */
const FAILS_WITHIN_MS = 3_000;

/** Opens links, files and folders with the desktop's programs, if there is a desktop. */
export const shell = {
  async openExternal(url: string): Promise<void> {
    await open(new URL(url).href);
  },

  /** Answers an error message, or an empty text on success. */
  async openPath(filePath: string): Promise<string> {
    if (!(await stat(filePath).catch(() => null))) return 'Failed to open path';
    return open(filePath).then(
      () => '',
      (error: Error) => error.message,
    );
  },

  showItemInFolder(filePath: string): void {
    open(path.dirname(filePath)).catch((error: Error) => console.log(error.message));
  },

  /** Uses the desktop's own trash, from which file managers can restore files. */
  async trashItem(filePath: string): Promise<void> {
    const mover = spawn('gio', ['trash', filePath], { stdio: ['ignore', 'ignore', 'pipe'] });
    const [message, [exitCode]] = await Promise.all([text(mover.stderr), once(mover, 'close')]);
    if (exitCode !== 0) throw new Error(`Failed to move item to trash: ${message.trim()}`);
  },
};

/** Rejects if no program of the desktop opens it. */
async function open(target: string): Promise<void> {
  if (isHeadless()) return;
  const opener = spawn('xdg-open', [target], { detached: true, stdio: 'ignore' });
  opener.unref();
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const fail = () => reject(new Error(`Nothing here opens ${target}`));
  const timer = setTimeout(resolve, FAILS_WITHIN_MS);
  opener.once('error', fail);
  opener.once('exit', (exitCode) => (exitCode === 0 ? resolve() : fail()));
  await promise.finally(() => clearTimeout(timer));
}
