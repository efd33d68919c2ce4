import { existsSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Processes } from '../../../core/processes/processes.ts';
import { createTerminalManager } from './terminal-manager.ts';

const ANNA = 1;
const BEN = 2;

let folder: string;
let processes: Processes;

beforeEach(() => {
  vi.stubEnv('SHELL', '/bin/sh');
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'torvan-terminals-')));
  processes = new Processes();
});
afterEach(() => {
  processes.dispose();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

function createTerminals() {
  const pages = { printed: '', exits: [] as [owner: number, id: string, exitCode: number][] };
  const terminals = createTerminalManager({
    processes,
    async onData(_owner, _id, data) {
      pages.printed += data;
    },
    onExit: (...exit) => pages.exits.push(exit),
  });
  const open = (owner: number) => terminals.open(owner, { cwd: folder, cols: 80, rows: 24 });
  return { terminals, pages, open };
}

// The tests use a POSIX shell.
describe.skipIf(process.platform === 'win32')('a terminal', () => {
  test('runs the shell in the folder, with the size that fits and without settings of the application', async () => {
    vi.stubEnv('TORVAN_CODE_SANDBOX', 'seen');
    vi.stubEnv('NODE_OPTIONS', '--no-warnings');
    const { terminals, pages } = createTerminals();
    const id = await terminals.open(ANNA, { cwd: folder, cols: 10, rows: 1000 });
    const question = 'pwd; stty size; echo "[$TORVAN_CODE_SANDBOX$NODE_OPTIONS$TERM_PROGRAM]"; exit 3\r';
    terminals.write(ANNA, id, question);
    await expect.poll(() => pages.exits).toEqual([[ANNA, id, 3]]);
    expect(pages.printed.replaceAll('\r\n', '\n')).toContain(`${folder}\n300 20\n[Torvan]\n`);
  });

  test('ignores calls from other pages', async () => {
    const { terminals, pages, open } = createTerminals();
    const id = await open(ANNA);
    terminals.write(BEN, id, 'echo for""eign\r');
    terminals.close(BEN, id);
    terminals.write(ANNA, id, 'echo o""wn\r');
    await expect.poll(() => pages.printed).toContain('own');
    expect(pages.printed).not.toContain('foreign');
    expect(pages.exits).toEqual([]);
  });

  test('is one of at most eight, and counts until its shell has ended', async () => {
    const { terminals, pages, open } = createTerminals();
    const [first = ''] = await Promise.all(Array.from({ length: 8 }, () => open(ANNA)));
    await expect(open(ANNA)).rejects.toThrow('too many');
    terminals.close(ANNA, first);
    await expect.poll(() => pages.exits.map(([, id]) => id)).toEqual([first]);
    await open(ANNA);
    terminals.closeOwner(ANNA);
    await expect.poll(() => pages.exits.length).toBe(9);
  });

  test('fails to open in a missing folder, and does not count', async () => {
    const { terminals } = createTerminals();
    const cwd = join(folder, 'gone');
    for (let i = 0; i < 9; i++) {
      const opening = terminals.open(ANNA, { cwd, cols: 80, rows: 24 });
      await expect(opening).rejects.toMatchObject({ code: ['Code', 'FolderMissing'] });
    }
  });

  test('is not started if its page closes meanwhile', async () => {
    const { terminals, open } = createTerminals();
    const opening = open(ANNA);
    terminals.closeOwner(ANNA);
    await expect(opening).rejects.toThrow('gone');
  });
});

describe.skipIf(process.platform === 'win32')('when its page is reloaded, a terminal', () => {
  test('keeps running, and shows the page what it has printed meanwhile', async () => {
    const { terminals, pages, open } = createTerminals();
    const id = await open(ANNA);
    const work = 'echo be""fore; read wait; echo mean""while; touch done; read wait\r';
    terminals.write(ANNA, id, work);
    await expect.poll(() => pages.printed).toContain('before');
    terminals.leave(ANNA);
    pages.printed = '';
    terminals.write(ANNA, id, '\r');
    await expect.poll(() => existsSync(join(folder, 'done'))).toBe(true);
    expect(pages.printed).toBe('');
    terminals.resize(ANNA, id, 100, 30);
    await expect.poll(() => pages.printed).toMatch(/before\r\n[\s\S]*meanwhile/);
    // The terminal is cleared first, because it may already show the beginning of this output.
    expect(pages.printed.startsWith('\x1bc')).toBe(true);
  });

  test('that has ended meanwhile reports its end again when the page takes it over', async () => {
    const { terminals, pages, open } = createTerminals();
    const id = await open(ANNA);
    terminals.leave(ANNA, id);
    terminals.write(ANNA, id, 'exit\r');
    await expect.poll(() => pages.exits.map(([, exited]) => exited)).toEqual([id]);
    terminals.resize(ANNA, id, 80, 24);
    expect(pages.exits.length).toBe(2);
  });
});
