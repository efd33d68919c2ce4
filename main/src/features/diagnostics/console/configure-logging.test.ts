import { EventEmitter } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import { afterEach, expect, test, vi } from 'vitest';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { configureLogging } from './configure-logging.ts';
import { type ErrorReporterOptions, silentErrorReporter } from './error-reporter.ts';
import { prepareErrorReport } from './prepare-error-report.ts';

const original = { ...console };
afterEach(() => void Object.assign(console, original));

function printInPage(url: string, message: string): void {
  const page = Object.assign(new EventEmitter(), { getURL: () => url });
  app.emit('web-contents-created', {}, page);
  page.emit('console-message', { level: 'warning', message });
}

test('console lines go to the log file without secrets', () => {
  const directory = createTempDirectory();
  vi.spyOn(app, 'getPath').mockReturnValue(directory);
  const started: ErrorReporterOptions[] = [];
  configureLogging(productionSettings, {
    ...silentErrorReporter,
    start: (options) => void started.push(options),
  });
  console.warn('[AUTH] 이동', { url: 'https://x/?token=abc' });
  console.log('%d files', 3);
  printInPage('https://elsewhere.example/', 'foreign');
  printInPage('app://local/workspace.html', '[SYNC] GET /f?token=abc');
  const lines = readFileSync(join(directory, 'main.log'), 'utf8').split('\n');
  expect(lines[0]).toMatch(/\[warn\] \[AUTH\] 이동 { url: 'https:\/\/x\/\?token=\[redacted\]/);
  expect(lines[1]).toMatch(/\[log\] 3 files$/);
  expect(lines[2]).toMatch(/\[warning\] \[PAGE\] \[SYNC\] GET \/f\?token=\[redacted\]$/);
  expect(started).toMatchObject([
    { enabled: false, consoleLevels: ['error'], ignoredErrorNames: ['ReadonlyModeBlock'] },
  ]);
});

test('failures of both facilities are printed, not thrown', () => {
  const file = join(createTempDirectory(), 'file');
  writeFileSync(file, '');
  vi.spyOn(app, 'getPath').mockReturnValue(join(file, 'logs'));
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  const start = () => {
    throw new Error('no endpoint');
  };
  configureLogging(productionSettings, { ...silentErrorReporter, start });
  expect(print.mock.calls).toEqual([
    ['[LOG] 오류 리포터 초기화 실패', expect.objectContaining({ message: 'no endpoint' })],
    [expect.objectContaining({ code: ['Log', 'LogLibraryInit'] })],
  ]);
});

test.each([
  [{ message: '[DOC_SYNC] scan failed' }, ['DOC_SYNC']],
  [{ exceptions: [{ value: '[AUTH] refused' }] }, ['AUTH']],
  [{ message: 'failed [AUTH]' }, undefined],
])('report %j is grouped by %j', (report, fingerprint) => {
  expect(prepareErrorReport(report)).toEqual(fingerprint ? { ...report, fingerprint } : report);
});

test('reports of a lost network are not sent', () => {
  expect(prepareErrorReport({ message: 'Error: net::ERR_INTERNET_DISCONNECTED (-106)' })).toBeUndefined();
});
