import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { RetryingAPIClient } from './retrying-client.ts';

const wait = vi.hoisted(() => vi.fn<typeof import('../async/pause.ts').pause>());
vi.mock('../async/pause.ts', () => ({ pause: wait }));

describe('with a failing service', () => {
  const reauthenticate = vi.fn<() => Promise<void>>();
  let statuses: number[];
  let client: RetryingAPIClient;

  beforeEach(() => {
    reauthenticate.mockReset().mockResolvedValue();
    wait.mockReset().mockResolvedValue();
    const fetch = async () => {
      const status = statuses.shift();
      if (!status) throw new TypeError('no connection');
      return new Response('{}', { status });
    };
    client = new RetryingAPIClient({ baseURL: 'http://service', fetch, reauthenticate });
  });

  async function outcomeOf(call: Promise<unknown>): Promise<unknown> {
    return call.then(
      () => 200,
      (error) => error.status ?? error.code ?? error,
    );
  }

  test.each([
    [[500, 500, 200], 200, [300, 600], 0],
    [[404, 503, 502, 200], 502, [300, 600], 0],
    [[0, 0, 0, 200], ['APIClient', 'Network'], [300, 600], 0],
    [[400, 200], 400, [], 0],
    [[500, 401, 500, 200], 200, [300, 600], 1],
    [[401, 401, 200], 401, [], 1],
  ])('answers %j result in %j after delays of %j ms', async (answers, outcome, waits, reauthentications) => {
    statuses = [...answers];
    expect(await outcomeOf(client.post('/x', {}))).toEqual(outcome);
    expect(wait.mock.calls.map(([delayMs]) => delayMs)).toEqual(waits);
    expect(reauthenticate).toHaveBeenCalledTimes(reauthentications);
  });

  test.each([
    [
      [0, 200],
      ['APIClient', 'Network'],
    ],
    [[503, 200], 503],
    [[401, 200], 200],
  ])(
    'what must happen once is not sent again, unless its sign-in was refused: %j',
    async (answers, outcome) => {
      statuses = [...answers];
      expect(await outcomeOf(client.post('/x', {}, { sendOnce: true }))).toEqual(outcome);
    },
  );

  test("if the sign-in can't be renewed, the 401 error is thrown", async () => {
    statuses = [401, 200];
    reauthenticate.mockRejectedValue(new Error('no stored token'));
    expect(await outcomeOf(client.get('/x'))).toBe(401);
  });

  test('aborting and the time limit end the delay, and a timeout throws the last error', async () => {
    const { pause } = await vi.importActual<typeof import('../async/pause.ts')>('../async/pause.ts');
    wait.mockImplementation((_delayMs, signal) => pause(60_000, signal));
    statuses = [500, 200];
    const controller = new AbortController();
    const outcome = outcomeOf(client.get('/x', { signal: controller.signal }));
    await expect.poll(() => wait).toHaveBeenCalled();
    controller.abort('enough');
    expect(await outcome).toBe('enough');
    expect(statuses).toEqual([200]);

    statuses = [503, 200];
    expect(await outcomeOf(client.get('/x', { timeLimitMs: 10 }))).toBe(503);
  });
});

test.each([
  ['at once', () => 0],
  ['spread over time', (index: number) => index * 15],
])('ten requests refused %s trigger a single re-authentication', async (_name, delayOf) => {
  let signedIn = false;
  const server = createServer((request, response) => {
    const refused = !signedIn;
    const index = Number(request.url?.slice(1));
    setTimeout(
      () => response.writeHead(refused ? 401 : 200).end(String(index)),
      refused ? delayOf(index) : 0,
    );
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const reauthenticate = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, 30));
    signedIn = true;
  });
  const client = new RetryingAPIClient({
    baseURL: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    fetch: (url, init) => fetch(url, init),
    reauthenticate,
  });
  const indexes = Array.from({ length: 10 }, (_, index) => index);
  expect(await Promise.all(indexes.map((index) => client.get(`/${index}`)))).toEqual(indexes);
  expect(reauthenticate).toHaveBeenCalledOnce();
  server.close();
});
