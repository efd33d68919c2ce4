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
 * Redirects the console of this process to a log file. The file also receives the output of the application's
 * pages.
 */
export function sendConsoleToFile(directory: string): void {
  makePrivateFolder(directory);
  const path = join(directory, 'main.log');
  const write = (level: string, text: string) => {
    try {
      if (fileBytes(path) > MAX_FILE_BYTES) renameSync(path, join(directory, 'main.old.log'));
      appendFileSync(path, `[${new Date().toISOString()}] [${level}] ${redactUrlSecrets(text)}\n`);
    } catch {
      // Logging never throws.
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
