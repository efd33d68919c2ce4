import { expect, test } from 'vitest';
import type { DiagnosticEvent } from './event.ts';
import { EventQueue } from './event-queue.ts';
import { measureEventBytes } from './payload.ts';
import { storedEvent as event } from './testing/stored-event.ts';

const names = (events: DiagnosticEvent[]) => events.map(({ event }) => event);

test('drops the least important event first and keeps the order of the others', () => {
  const queue = new EventQueue({ maxCount: 6, maxBytes: 1e6 });
  queue.add(event('warn', { level: 'warn' }));
  queue.add(event('info'));
  queue.add(event('debug', { level: 'debug' }));
  queue.add(event('loop', { level: 'debug', channel: 'loops', fingerprint: 'spin' }));
  queue.add(event('own', { channel: 'diagnostic' }));
  queue.add(event('error', { level: 'error' }));
  const remaining = ['a', 'b', 'c', 'd'].map((name) => {
    queue.add(event(name, { level: 'fatal' }));
    return queue.length;
  });
  expect(remaining).toEqual([6, 6, 6, 6]);
  expect([...queue.takeDropCounts()]).toEqual([
    ['spin', 1],
    ['app.debug.m.debug', 1],
    ['app.info.m.info', 1],
    ['app.warn.m.warn', 1],
  ]);
  expect(names(queue.takeAll())).toEqual(['own', 'error', 'a', 'b', 'c', 'd']);
  expect([queue.length, queue.bytes, queue.hasDrops]).toEqual([0, 0, false]);
});

test('an event larger than the queue is counted as dropped', () => {
  const queue = new EventQueue({ maxCount: 10, maxBytes: 1000 });
  queue.add(event('small'));
  queue.add(event('huge', { message: 'x'.repeat(1000) }));
  expect(queue.length).toBe(0);
  expect([...queue.takeDropCounts().keys()]).toEqual(['app.info.m.small', 'app.info.m.huge']);
});

test('a batch ends before it gets too large; a larger event is sent alone', () => {
  const queue = new EventQueue({ maxCount: 10, maxBytes: 1e6 });
  const size = measureEventBytes(event('1'));
  for (const name of ['1', '2', '3']) queue.add(event(name));
  queue.add(event('large', { message: 'x'.repeat(1000) }));
  const limits = { maxCount: 3, maxBytes: size * 2 };
  expect(names(queue.take(limits, [event('0')]))).toEqual(['0', '1']);
  expect(names(queue.take(limits))).toEqual(['2', '3']);
  expect(names(queue.take(limits))).toEqual(['large']);
});
