import { appendFileSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { format } from 'node:util';
import { app } from 'electron';
import { makePrivateFolder } from '#main/core/paths/private-folder.ts';
import { isAppPageUrl } from '#main/core/protocol/app-url.ts';
import { redactUrlSecrets } from '#shared/diagnostics/redact.ts';

const MAX_FILE_BYTES = 5 * 1024 * 1024;

const levels = ['debug', 'log', 'info', 'warn', 'error'] as const;

/**
 * From now on every console line of this process goes to a file instead of a terminal that nobody sees.
 * What the application's pages print stands there too, in the same order of time.
 */
export function sendConsoleToFile(directory: string): void {
  makePrivateFolder(directory);
  const path = join(directory, 'main.log');
  const write = (level: string, text: string) => {
    try {
      if (fileBytes(path) > MAX_FILE_BYTES) renameSync(path, join(directory, 'main.old.log'));
      appendFileSync(path, `[${new Date().toISOString()}] [${level}] ${redactUrlSecrets(text)}\n`);
    } catch {
      // There is no better place to tell it, and printing never fails its caller.
    }
  };
  for (const level of levels) console[level] = (...args: unknown[]) => write(level, format(...args));
  app.on('web-contents-created', (_event, page) => {
    page.on('console-message', ({ level, message }) => {
      if (isAppPageUrl(page.getURL())) write(level, `[PAGE] ${message}`);
    });
  });
}

function fileBytes(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? 0;
}
