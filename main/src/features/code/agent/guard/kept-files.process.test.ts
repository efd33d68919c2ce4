import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { ensureCodeHarness } from '#scripts/lib/code-harness.ts';
import { Processes } from '../../../../core/processes/processes.ts';
import { lookForHarness } from '../harness/binaries.ts';
import { KeptFiles } from './kept-files.ts';

const root = realpathSync(mkdtempSync(join(tmpdir(), 'torvan-kept-')));
const folder = join(root, 'project');
const foreign = join(root, 'foreign.txt');
const processes = new Processes();
const { ripgrep = '' } = lookForHarness([ensureCodeHarness()]) ?? {};
const files = new KeptFiles({ folder, place: join(root, 'kept'), ripgrep, processes });
const read = (name: string) => readFileSync(join(folder, name), 'utf8');
const save = (name: string, text: string) => writeFileSync(join(folder, name), text);

beforeEach(() => {
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder);
  writeFileSync(foreign, 'foreign');
});
afterAll(async () => {
  await processes.dispose();
  rmSync(root, { recursive: true });
});

test('a link that a command has left in place of a file leads nothing in or out of the folder', async () => {
  save('notes.md', 'mine');
  await files.keep('linked');
  rmSync(join(folder, 'notes.md'));
  await symlink(foreign, join(folder, 'notes.md'));
  await files.compare('linked');
  await files.restore('linked');
  expect([read('notes.md'), readFileSync(foreign, 'utf8')]).toEqual(['mine', 'foreign']);
  await files.restore('linked');
  expect(lstatSync(join(folder, 'notes.md')).isSymbolicLink()).toBe(true);
});

test('what git ignores is kept, too, except for what is built', async () => {
  const ignored = ['.env', 'shop/.env.local', 'dist/index.js'];
  for (const name of ['shop', 'dist']) mkdirSync(join(folder, name));
  for (const name of ignored) save(name, 'mine');
  save('.ignore', '.env*\ndist\n');
  await files.keep('ignored');
  for (const name of ignored) save(name, 'new');
  expect((await files.compare('ignored'))?.files.toSorted()).toEqual(['.env', 'shop/.env.local']);
});

test('if one file can not be brought back, none is, and nothing is lost', async () => {
  for (const name of ['a.md', 'b.md', 'c.md']) save(name, `my ${name}`);
  await files.keep('stuck');
  save('a.md', 'new');
  save('c.md', 'new');
  rmSync(join(folder, 'b.md'));
  mkdirSync(join(folder, 'b.md'));
  await files.compare('stuck');
  await expect(files.restore('stuck')).rejects.toThrow();
  expect([read('a.md'), read('c.md')]).toEqual(['new', 'new']);
  rmSync(join(folder, 'b.md'), { recursive: true });
  await files.restore('stuck');
  expect(['a.md', 'b.md', 'c.md'].map(read)).toEqual(['my a.md', 'my b.md', 'my c.md']);
});
