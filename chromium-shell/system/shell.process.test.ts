import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { shell } from './shell.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'opener-'));
  vi.stubEnv('PATH', `${folder}${path.delimiter}${process.env.PATH}`);
  vi.stubEnv('TORVAN_HEADLESS', '');
  vi.stubEnv('DISPLAY', ':0');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** In place of the desktop's own, which would open a window. */
function installOpener(script: string): void {
  const file = path.join(folder, 'xdg-open');
  writeFileSync(file, `#!/bin/sh\n${script}\n`);
  chmodSync(file, 0o755);
}

test.skipIf(process.platform === 'win32')('whoever opens something learns that nothing can', async () => {
  const opened = path.join(folder, 'opened');
  installOpener(`printf %s "$1" > '${opened}'`);
  await shell.openExternal('https://torvan.example/a b');
  expect(readFileSync(opened, 'utf8')).toBe('https://torvan.example/a%20b');
  expect(await shell.openPath(folder)).toBe('');

  installOpener('exit 3');
  await expect(shell.openExternal('https://torvan.example/')).rejects.toThrow('https://torvan.example/');
  expect(await shell.openPath(folder)).toContain(folder);
});
