// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { installRendererCollectors } from './collectors.ts';
import { rendererLogger } from './renderer-logger.ts';

let records: DiagnosticRecord[];
let remove: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  records = [];
  vi.spyOn(rendererLogger, 'log').mockImplementation((record) => void records.push(record));
  remove = installRendererCollectors();
  records.length = 0;
});
afterEach(() => {
  remove();
  vi.useRealTimers();
});

const throwInPage = (error: unknown) =>
  window.dispatchEvent(new ErrorEvent('error', { error, filename: 'a.js' }));

function reject(reason: unknown): Event {
  const event = Object.assign(new Event('unhandledrejection', { cancelable: true }), { reason });
  window.dispatchEvent(event);
  return event;
}

test('an error that repeats is reported once in five seconds and counted at the next minute', () => {
  throwInPage(new Error('broken'));
  vi.advanceTimersByTime(4999);
  throwInPage(new Error('broken'));
  vi.advanceTimersByTime(1);
  throwInPage(new Error('broken'));
  const fingerprint = 'browser.global_error.broken';
  expect(records).toMatchObject([
    {
      level: 'error',
      event: 'browser.global_error',
      message: 'broken',
      fingerprint,
      payload: { filename: 'a.js' },
    },
    { event: 'browser.global_error' },
  ]);
  vi.advanceTimersByTime(60_000);
  expect(records.slice(2)).toMatchObject([
    { event: 'collector_duplicate_suppressed', fingerprint, droppedCount: 1 },
  ]);
});

test('a picture that fails to load is reported without the secrets of its address', () => {
  const image = document.body.appendChild(new Image());
  image.src = 'https://files.example/a/b.png?X-Amz-Signature=secret#x';
  image.dispatchEvent(new Event('error'));
  expect(records).toMatchObject([
    {
      level: 'warn',
      event: 'browser.resource_error',
      payload: { kind: 'img', url: 'https://files.example/a/b.png' },
    },
  ]);
});

test('a refused editing command of the spreadsheet viewer is no error', () => {
  expect(reject({ name: 'ReadonlyModeBlock' }).defaultPrevented).toBe(true);
  expect(reject('plain text').defaultPrevented).toBe(false);
  expect(records).toMatchObject([{ event: 'browser.unhandled_rejection', message: 'plain text' }]);
});

test('the console is recorded beside being printed, but not what recording itself prints', () => {
  vi.mocked(rendererLogger.log).mockImplementation((record) => {
    records.push(record);
    console.error('from the logger');
  });
  console.error('[SYNC] failed', { path: '/a' });
  expect(records).toMatchObject([
    {
      level: 'error',
      event: 'console_error',
      message: '[SYNC] failed {"path":"/a"}',
      fingerprint: 'console.renderer.error',
      payload: { argumentCount: 2 },
    },
  ]);
});

test('nothing is collected after the removal, and the console is as it was', () => {
  remove();
  throwInPage(new Error('late'));
  console.error('late');
  expect(records).toEqual([]);
});
