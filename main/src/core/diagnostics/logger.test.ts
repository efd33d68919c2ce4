/*
 * Covers the time before the logger has a sink: what it buffers, what it drops and which records
 * it remembers as written by the fallback writer.
 */
import { expect, test } from 'vitest';
import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { DiagnosticsLogger } from './logger.ts';

const details = { level: 'fatal', channel: 'startup', module: 'm' } as const;

test('buffers the first events for the sink and passes all of them to the fallback writer', () => {
  const logger = new DiagnosticsLogger();
  const written: DiagnosticRecord[] = [];
  logger.setPreInitFallback((record) => written.push(record));
  // With room for 100 records, the last 30 are dropped from the buffer but still reach the
  // fallback writer.
  for (let i = 0; i < 130; i++) logger.log({ ...details, event: `e${i}` });
  expect(written).toHaveLength(130);

  const received: DiagnosticRecord[] = [];
  logger.setSink((record) => received.push(record));
  expect(received.slice(0, 100)).toEqual(written.slice(0, 100));
  expect(received.slice(100)).toMatchObject([
    { event: 'preinit_buffer_drop_summary', droppedCount: 30, payload: { maxCount: 100 } },
  ]);

  const late = { ...details, level: 'warn', event: 'late' } as const;
  logger.log(late);
  // Once the sink is set, the caller's own object is passed on, not a copy with a timestamp.
  expect(received.at(-1)).toBe(late);
  expect(received.map((record) => logger.wasPreInitFallbackWritten(record))).toEqual([
    ...Array(100).fill(true),
    false,
    false,
  ]);
});

test('errors of the fallback writer are ignored, and the event does not count as written', () => {
  const logger = new DiagnosticsLogger();
  logger.setPreInitFallback(() => {
    throw new Error('disk full');
  });
  logger.log({ ...details, event: 'e' });
  logger.setSink((record) => {
    expect(record.level).toBe('fatal');
    expect(logger.wasPreInitFallbackWritten(record)).toBe(false);
  });
  // Two of these expectations run inside the sink, so the count proves that the buffered event
  // really arrived there.
  expect.assertions(2);
});
