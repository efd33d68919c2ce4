import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ServerClient } from './client.ts';
import { ServiceCalls } from './service-calls.ts';
import { createDocSyncHttpTransport } from './transport.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

type Answer = number | [status: number, body: string] | Error;

/** A service that gives its answers in turn, and tells when it was called. */
function connect(answers: readonly Answer[], { answerMs = 0, reauthenticate = async () => {} } = {}) {
  const startedAt = Date.now();
  const calledAfter: number[] = [];
  const pending = [...answers];
  const fetch = async (_url: string, { signal }: RequestInit) => {
    calledAfter.push(Date.now() - startedAt);
    const answer = pending.shift() ?? new Error('unexpected call');
    await new Promise((resolve) => setTimeout(resolve, answerMs));
    signal?.throwIfAborted();
    if (answer instanceof Error) throw answer;
    const [status, body] = typeof answer === 'number' ? [answer, '[]'] : answer;
    return new Response(body, { status });
  };
  const transport = createDocSyncHttpTransport(fetch, reauthenticate);
  const client = new ServerClient(new ServiceCalls({ transport, apiBaseUrl: 'http://service' }));
  const run = async (signal?: AbortSignal) => {
    const outcome = client.getDocuments(7, signal).then(
      (documents) => documents,
      ({ code, message, meta }) => ({ code, message, retryable: meta?.retryable }),
    );
    await vi.runAllTimersAsync();
    return outcome;
  };
  return { run, calledAfter };
}

test('troubles that pass are sat out, with waits that double and spread', async () => {
  const { run, calledAfter } = connect([500, new Error('no route'), 429, 200]);
  expect(await run()).toEqual([]);
  const waits = calledAfter.slice(1).map((time, i) => time - (calledAfter[i] ?? 0));
  for (const [i, wait] of waits.entries()) {
    expect(wait / (1000 * 2 ** i)).toBeGreaterThanOrEqual(0.8);
    expect(wait / (1000 * 2 ** i)).toBeLessThanOrEqual(1.2);
  }
});

test.each<[Answer, object]>([
  [404, { code: ['ServerClient', 'Http', 404], message: 'HTTP 404', retryable: false }],
  [[422, '{"detail":"no hash"}'], { code: ['ServerClient', 'Http', 422], message: 'HTTP 422: no hash' }],
  [[200, '{"results":[]}'], { code: ['ServerClient', 'Body'], retryable: true }],
])('%j is final', async (answer, expected) => {
  const { run, calledAfter } = connect([answer]);
  expect(await run()).toMatchObject(expected);
  expect(calledAfter).toHaveLength(1);
});

test('the page that a foreign network shows in place of an answer is not an empty list', async () => {
  const page: Answer = [200, '<html>Welcome to the hotel</html>'];
  expect(await connect([page, page, page, page]).run()).toMatchObject({ retryable: true });
});

test('the limit of time covers all attempts', async () => {
  const { run, calledAfter } = connect([503, 503], { answerMs: 6000 });
  const startedAt = Date.now();
  const outcome = run();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await outcome).toMatchObject({
    code: ['ServerClient', 'Timeout'],
    message: 'Timeout after 10000ms',
  });
  expect([calledAfter.length, Date.now() - startedAt >= 10_000]).toEqual([2, true]);
});

test.each([
  ['goes on for longer than the limit of time', 6000, [{ documentId: 1, hash: 'a', status: 'COMPLETED' }]],
  ['falls silent for that long', 11_000, { code: ['ServerClient', 'Timeout'] }],
])('an answer that %s', async (_name, pauseMs, expected) => {
  const parts = ['[{"document_id":1,', '"md5_hash":"a",', '"status":"COMPLETED"}', ']'];
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
      const part = parts.shift();
      if (part === undefined) controller.close();
      else controller.enqueue(Buffer.from(part));
    },
  });
  const transport = createDocSyncHttpTransport(
    async () => new Response(body),
    async () => {},
  );
  const client = new ServerClient(new ServiceCalls({ transport, apiBaseUrl: 'http://service' }));
  const outcome = client.getDocuments(7).catch((error) => error);
  await vi.runAllTimersAsync();
  expect(await outcome).toMatchObject(expected);
});

test('calls that a run-out sign-in refused share one renewal', async () => {
  const reauthenticate = vi.fn(async () => {});
  const { run, calledAfter } = connect([401, 401, 200, 200], { reauthenticate });
  expect(await Promise.all([run(), run()])).toEqual([[], []]);
  expect([calledAfter.length, reauthenticate.mock.calls.length]).toEqual([4, 1]);

  const refused = connect([401, 401], { reauthenticate });
  expect(await refused.run()).toMatchObject({ code: ['ServerClient', 'Http', 401], retryable: false });
});

test('who cancels gets their own reason', async () => {
  const cancelling = new AbortController();
  const outcome = connect([500, 200]).run(cancelling.signal);
  cancelling.abort({ message: 'project closed' });
  expect(await outcome).toMatchObject({ message: 'project closed' });
});
