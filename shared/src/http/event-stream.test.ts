/*
 * Checks how a response body is split into events and when reading ends. Most tests feed chosen
 * chunks through `answerOf` and gather the events with `collect`; the others build a stream by
 * hand to watch it being cancelled or to break it. Fake timers let the idle limit pass without
 * waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readEventStream } from './event-stream.ts';

const request = { url: '/runs?a=1', method: 'GET' };

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Each string arrives as one chunk, so a test decides where lines are cut.
 */
function answerOf(...chunks: string[]): Response {
  const encoder = new TextEncoder();
  return new Response(ReadableStream.from(chunks.map((chunk) => encoder.encode(chunk))));
}

async function collect(response: Response, idleLimitMs?: number): Promise<unknown[]> {
  const events: unknown[] = [];
  for await (const event of readEventStream(response, request, idleLimitMs)) events.push(event);
  return events;
}

// The prefix must match exactly: `data:1` lacks the space and ` data: 2` starts with one, so both
// are ignored. `data: null` is a valid event with the value null.
test.each([
  ['ends at [DONE]', ['data: {"a":1}\n\ndata: [DONE]\ndata: {"b":2}\n'], [{ a: 1 }]],
  ['joins what was cut between chunks', ['da', 'ta: {"a"', ':1}\nda', 'ta: 2\n'], [{ a: 1 }, 2]],
  ['drops a last line that never ended', ['data: 1\ndata: 2'], [1]],
  ['ignores every other line', ['event: x\nid: 1\n: note\ndata:1\n data: 2\n\ndata: null\n'], [null]],
])('%s', async (_name, chunks, events) => {
  expect(await collect(answerOf(...chunks))).toEqual(events);
});

test('decodes characters that are split between chunks', async () => {
  // `data: "` takes 7 bytes and the first character 3 more, so the cut after 8 bytes falls inside
  // that character.
  const bytes = new TextEncoder().encode('data: "문서"\n');
  const body = ReadableStream.from([bytes.slice(0, 8), bytes.slice(8)]);
  expect(await collect(new Response(body))).toEqual(['문서']);
});

test('skips invalid JSON', async () => {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await collect(answerOf('data: {oops\ndata: 1\n'))).toEqual([1]);
  expect(print).toHaveBeenCalledOnce();
});

test('a stream only ends when it is silent for longer than the limit', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const cancelled = vi.fn();
  let send: (text: string) => void = () => {};
  const body = new ReadableStream<Uint8Array>({
    start: (controller) => {
      send = (text) => controller.enqueue(new TextEncoder().encode(text));
    },
    cancel: cancelled,
  });
  const events = collect(new Response(body), 30_000);
  // The stream lasts 60 seconds, twice the limit, but is never silent for more than 20, so each
  // chunk must restart the limit.
  for (let i = 0; i < 3; i++) {
    await vi.advanceTimersByTimeAsync(20_000);
    send(`data: ${i}\n`);
  }
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await events).toEqual([0, 1, 2]);
  expect(cancelled).toHaveBeenCalledOnce();
  expect(warn).toHaveBeenCalledWith('[SSE] 30초 동안 받은 것이 없어 연결을 닫는다: /runs');
});

test('leaving the loop closes the stream', async () => {
  const cancelled = vi.fn();
  const body = new ReadableStream({
    start: (controller) => controller.enqueue(new TextEncoder().encode('data: 1\n')),
    cancel: cancelled,
  });
  // `break` calls `return` on the generator, which runs its `finally` block.
  for await (const _event of readEventStream(new Response(body), request)) break;
  expect(cancelled).toHaveBeenCalledOnce();
});

test('a broken stream throws after yielding its events', async () => {
  // The queued chunk fills the queue, so `pull` only runs and breaks the stream once that chunk
  // has been taken.
  const body = new ReadableStream({
    pull: (controller) => controller.error(new Error('reset')),
    start: (controller) => controller.enqueue(new TextEncoder().encode('data: 1\n')),
  });
  const events = readEventStream(new Response(body), request);
  expect(await events.next()).toEqual({ done: false, value: 1 });
  await expect(events.next()).rejects.toMatchObject({ code: ['APIClient', 'SSERead'] });
});
