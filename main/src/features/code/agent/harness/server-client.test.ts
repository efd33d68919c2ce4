import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createServerClient, readEvents } from './server-client.ts';

let stream: ReadableStreamDefaultController<Uint8Array>;
const send = (text: string) => stream.enqueue(new TextEncoder().encode(text));

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_url, { signal } = {}) => {
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        stream = controller;
        signal?.addEventListener('abort', () => controller.error(signal.reason));
      },
    });
    return new Response(body, { headers: { 'content-type': 'text/event-stream' } });
  });
});
afterEach(() => vi.useRealTimers());

test('events are awaited for as long as the server shows signs of life', async () => {
  const events = readEvents(createServerClient('http://127.0.0.1:1', 'x'), new AbortController().signal);
  const first = events.next();
  await vi.advanceTimersByTimeAsync(30_000);
  send(': keep-alive\n\n');
  await vi.advanceTimersByTimeAsync(30_000);
  send('data: {"type":"server.connected","data":{}}\n\n');
  expect((await first).value).toMatchObject({ type: 'server.connected' });
  const second = expect(events.next()).rejects.toThrow('sends nothing');
  await vi.advanceTimersByTimeAsync(40_000);
  await second;
});
