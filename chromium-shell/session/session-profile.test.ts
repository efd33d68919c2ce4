import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { getShellFolder, setFolder } from '../environment/folders.ts';
import { pageKeyOf } from './session-profile.ts';

test('only the main profile keeps the secret of its pages, unreadable for other users', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'page-key-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  setFolder('userData', folder);
  const key = pageKeyOf('');
  expect(pageKeyOf('')).toBe(key);
  expect(pageKeyOf('persist:other')).not.toBe(pageKeyOf('persist:other'));
  const file = path.join(getShellFolder(), 'page-key');
  if (process.platform !== 'win32') expect(statSync(file).mode & 0o077).toBe(0);

  writeFileSync(file, '');
  expect(pageKeyOf('')).toMatch(/^[\da-f]{32}$/);
});
