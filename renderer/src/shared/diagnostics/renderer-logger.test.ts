import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiagnosticDetails } from '#shared/diagnostics/event.ts';
import type { RendererLogBatch } from '#shared/diagnostics/renderer-log-batch.ts';
import { RendererLogger } from './renderer-logger.ts';

const batches: RendererLogBatch[] = [];
const logBatch = vi.fn((batch: unknown) => void batches.push(batch as RendererLogBatch));
let logger: RendererLogger;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', { diagnostics: { logBatch } });
  batches.length = 0;
  logger = new RendererLogger();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const details = (event: string, more: Partial<DiagnosticDetails> = {}): DiagnosticDetails => ({
  channel: 'app',
  module: 'test',
  event,
  ...more,
});
const ranges = () => batches.map(({ seqStart, seqEnd, events }) => [seqStart, seqEnd, events.length]);

test('a burst leaves in full batches at once and the rest half a second later', () => {
  for (let i = 1; i <= 150; i++) logger.info(details(`e${i}`));
  expect(ranges()).toEqual([[1, 100, 100]]);
  vi.advanceTimersByTime(500);
  expect(ranges()).toEqual([
    [1, 100, 100],
    [101, 150, 50],
  ]);
  expect(batches[1]?.events.at(-1)).toMatchObject({ event: 'e150', level: 'info', process: 'renderer' });
  expect(batches[0]?.windowId).toBe(batches[1]?.windowId);
});

test('an error leaves at once, or with the batch that is due already', () => {
  logger.error(details('first'));
  vi.advanceTimersByTime(0);
  expect(ranges()).toEqual([[1, 1, 1]]);
  logger.info(details('second'));
  logger.fatal(details('third'));
  vi.advanceTimersByTime(499);
  expect(batches).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(ranges()[1]).toEqual([2, 3, 2]);
});

test('a record too large for a batch travels alone', () => {
  const message = 'x'.repeat(70_000);
  logger.info(details('small'));
  logger.info(details('large', { message }));
  logger.info(details('small'));
  vi.advanceTimersByTime(2000);
  expect(batches.map(({ events }) => events.map(({ event }) => event))).toEqual([
    ['small'],
    ['large'],
    ['small'],
  ]);
});

test('what the rules refuse is told as a drop, also when there is nothing else to tell', () => {
  logger.info({ ...details('e'), channel: 'nowhere' as 'app' });
  logger.flush();
  expect(batches).toMatchObject([
    { seqStart: 1, seqEnd: 0, events: [], droppedSummary: { 'schema.invalid_channel': 1 } },
  ]);
  logger.flush();
  expect(batches).toHaveLength(1);
});

test('a batch that cannot be handed over counts as drops of the next one, and its numbers stay used', () => {
  logBatch.mockImplementationOnce(() => {
    throw new Error('no clone');
  });
  logger.info(details('lost', { fingerprint: 'f' }));
  logger.flush();
  logger.info(details('next'));
  logger.flush();
  expect(batches).toMatchObject([{ seqStart: 2, seqEnd: 2, droppedSummary: { f: 1 } }]);
});

test('what is due when the page has gone harms nobody', () => {
  logger.info(details('last'));
  vi.stubGlobal('window', undefined);
  vi.advanceTimersByTime(500);
  expect(batches).toEqual([]);
});

test('outside the application nothing is kept', () => {
  vi.stubGlobal('window', {});
  logger.info(details('e'));
  logger.flush();
  vi.stubGlobal('window', { diagnostics: { logBatch } });
  logger.flush();
  expect(batches).toEqual([]);
});
