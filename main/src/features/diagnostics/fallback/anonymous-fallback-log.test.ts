import { existsSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { record } from '../testing/events.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { type AnonymousFallbackLogOptions, createAnonymousFallbackLog } from './anonymous-fallback-log.ts';

function createLog(options: Partial<AnonymousFallbackLogOptions> = {}) {
  const directory = join(createTempDirectory(), 'fallback');
  const log = createAnonymousFallbackLog({
    directoryCandidates: [directory],
    consoleMirror: false,
    ...options,
  });
  const read = (name: string) => readFileSync(join(directory, name), 'utf8').trimEnd().split('\n');
  return { directory, log, read };
}

test('writes important events without secrets', () => {
  const { log, read } = createLog();
  log.write(record('unimportant', { level: 'debug' }));
  log.write({ event: 'without module' });
  log.write(record('sign-in', { channel: 'auth', ts: 0, platform: 'darwin' }));
  const payload = { password: 'p', nested: { refreshToken: null, url: 'https://x/?access_token=t&a=1' } };
  log.write(record('warned', { level: 'warn', payload }));
  expect(read('anonymous-latest.txt').map((line) => JSON.parse(line))).toEqual([
    {
      ts: 0,
      tsIso: '1970-01-01T00:00:00.000Z',
      level: 'info',
      channel: 'auth',
      process: 'main',
      module: 'm',
      event: 'sign-in',
      payloadBytes: 0,
      payloadTruncated: false,
    },
    expect.objectContaining({
      payload: {
        password: '[redacted]',
        nested: { refreshToken: null, url: 'https://x/?access_token=[redacted]&a=1' },
      },
    }),
  ]);
});

test('rotates when a line exceeds the size limit, and deletes the oldest file', () => {
  const { directory, log, read } = createLog();
  for (const line of ['1', '2', '3', '4']) {
    log.writeLine(`${line}\n`);
    truncateSync(join(directory, 'anonymous-latest.txt'), 5 * 1024 * 1024 - 1);
  }
  log.writeLine('5\n');
  expect(readdirSync(directory).sort()).toEqual([
    'anonymous-1.txt',
    'anonymous-2.txt',
    'anonymous-latest.txt',
  ]);
  expect(['latest', '1', '2'].map((name) => read(`anonymous-${name}.txt`)[0])).toEqual(['5', '4', '3']);
});

test('a single file of minimum size is replaced when full', () => {
  const { directory, log, read } = createLog({ maxBytes: 10, maxFiles: 0 });
  log.writeLine(`${'x'.repeat(1000)}\n`);
  log.writeLine(`${'y'.repeat(22)}\n`);
  expect(read('anonymous-latest.txt')).toHaveLength(2);
  log.writeLine('z\n');
  expect(read('anonymous-latest.txt')).toEqual(['z']);
  expect(readdirSync(directory)).toHaveLength(1);
});

test('uses the first writable directory, and searches again after an error', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const root = createTempDirectory();
  writeFileSync(join(root, 'file'), '');
  const directoryCandidates = [join(root, 'file', 'a'), join(root, 'b')];
  const { log } = createLog({ directoryCandidates });
  log.writeLine('1\n');
  expect(log.getActiveFilePath()).toBe(join(root, 'b', 'anonymous-latest.txt'));

  rmSync(join(root, 'b'), { recursive: true });
  rmSync(join(root, 'file'));
  log.writeLine('lost\n');
  log.writeLine('2\n');
  expect(existsSync(join(root, 'file', 'a', 'anonymous-latest.txt'))).toBe(true);
  expect(warn).toHaveBeenCalledOnce();
});
