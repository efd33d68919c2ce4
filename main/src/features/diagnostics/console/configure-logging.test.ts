import { EventEmitter } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import { afterEach, expect, test, vi } from 'vitest';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { configureLogging } from './configure-logging.ts';
import { prepareMainReport } from './remote-error-reporter.ts';

const original = { ...console };
afterEach(() => void Object.assign(console, original));

function printInPage(url: string, message: string): void {
  const page = Object.assign(new EventEmitter(), { getURL: () => url });
  app.emit('web-contents-created', {}, page);
  page.emit('console-message', { level: 'warning', message });
}

test('console lines go to the log file without secrets', async () => {
  const directory = createTempDirectory();
  vi.spyOn(app, 'getPath').mockReturnValue(directory);
  await configureLogging(productionSettings);
  console.warn('[AUTH] 이동', { url: 'https://x/?token=abc' });
  console.log('%d files', 3);
  printInPage('https://elsewhere.example/', 'foreign');
  printInPage('app://local/workspace.html', '[SYNC] GET /f?token=abc');
  const lines = readFileSync(join(directory, 'main.log'), 'utf8').split('\n');
  expect(lines[0]).toMatch(/\[warn\] \[AUTH\] 이동 { url: 'https:\/\/x\/\?token=\[redacted\]/);
  expect(lines[1]).toMatch(/\[log\] 3 files$/);
  expect(lines[2]).toMatch(/\[warning\] \[PAGE\] \[SYNC\] GET \/f\?token=\[redacted\]$/);
});

test('a log that has grown large makes room for a new one, and only the last of them is kept', async () => {
  const directory = createTempDirectory();
  vi.spyOn(app, 'getPath').mockReturnValue(directory);
  await configureLogging(productionSettings);
  const read = (name: string) => readFileSync(join(directory, name), 'utf8');
  for (const large of ['a', 'b']) {
    writeFileSync(join(directory, 'main.log'), large.repeat(6 * 1024 * 1024));
    console.log('the next line');
    expect(read('main.log')).toMatch(/^\[.*the next line\n$/);
    expect(read('main.old.log')[0]).toBe(large);
  }
  expect(readdirSync(directory).sort()).toEqual(['main.log', 'main.old.log']);
});

test('initialisation errors are logged, not thrown', async () => {
  const file = join(createTempDirectory(), 'file');
  writeFileSync(file, '');
  vi.spyOn(app, 'getPath').mockReturnValue(join(file, 'logs'));
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  const endpoint = { errorReportingEnabled: true, errorReportingEndpoint: 'https://key@reports.example/1' };
  vi.spyOn(process, 'on').mockImplementation(() => {
    throw new Error('no listener');
  });
  await configureLogging({ ...productionSettings, ...endpoint });
  expect(print.mock.calls).toEqual([
    ['[LOG] 오류 리포터 초기화 실패', expect.objectContaining({ message: 'no listener' })],
    ['[LOG]', expect.objectContaining({ code: ['Log', 'LogLibraryInit'] })],
  ]);
});

const exception = (type: string, value: string) => ({ exception: { values: [{ type, value }] } });

test.each([
  [{ message: '[SYNC] failed' }, { message: '[SYNC] failed', fingerprint: ['SYNC'] }],
  [exception('Error', '[AUTH] no'), { ...exception('Error', '[AUTH] no'), fingerprint: ['AUTH'] }],
  [{ message: 'failed [AUTH]' }, { message: 'failed [AUTH]' }],
  [{ message: 'Error: net::ERR_INTERNET_DISCONNECTED (-106)' }, null],
  [exception('ReadonlyModeBlock', 'ReadonlyModeBlock'), null],
  [
    { message: 'GET /f?token=abc', extra: { arguments: [{ cookie: 'abc' }] } },
    { message: 'GET /f?token=[redacted]', extra: { arguments: [{ cookie: '[redacted]' }] } },
  ],
])('the report %j is sent as %j', (report, sent) => {
  expect(prepareMainReport({ type: undefined, ...report })).toEqual(sent);
});
