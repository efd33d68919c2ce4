import type { IpcMainInvokeEvent } from 'electron';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { AppError } from '#shared/errors/app-error.ts';
import { textOfError } from '#shared/errors/error-text.ts';
import { survey } from '#shared/ipc/namespaces/auth.ts';
import { config } from '#shared/ipc/namespaces/config.ts';
import { bindIpcHandlers } from './bind-handlers.ts';
import { IpcRegistrar } from './registrar.ts';

type Listener = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown;

const appPage = { url: 'app://local/workspace.html', parent: null };
let channels: Map<string, Listener>;
let registrar: IpcRegistrar;

beforeEach(() => {
  channels = new Map();
  const handle = (channel: string, listener: Listener) => {
    if (channels.has(channel)) throw new Error('second handler');
    channels.set(channel, listener);
  };
  registrar = new IpcRegistrar({ mayCall: () => true }, { handle });
});

function call(channel: string, args: unknown[] = [], senderFrame: unknown = appPage) {
  return channels.get(channel)?.({ senderFrame } as IpcMainInvokeEvent, ...args);
}

describe('a call', () => {
  const handlers = {
    prefix: 'value of ',
    get(_event: unknown, key: string) {
      return this.prefix + key;
    },
    set: (_event: unknown, _key: string, value: unknown) => {
      throw value;
    },
  };

  beforeEach(() => registrar.registerIPCInstance(handlers, 'config', ['get', 'set', 'missing']));

  test.each([
    ['get', ['language'], { ok: true, data: 'value of language' }],
    [
      'set',
      ['k', new AppError({ code: 'Config', message: 'broken', secret: 1 })],
      { ok: false, error: 'broken', code: 'Config' },
    ],
    ['set', ['k', 'a thrown text'], { ok: false, error: 'a thrown text' }],
    ['missing', [], { ok: false, error: '메서드가 존재하지 않음: missing' }],
  ])('%s is returned, not thrown', async (method, args, expected) => {
    expect(await call(`config:${method}`, args)).toEqual(expected);
  });

  test.each([
    ['a page from elsewhere', { url: 'https://example.com/', parent: null }],
    ['the HTML document host', { url: 'app://html-document/viewer', parent: null }],
    ['a frame inside a page', { url: 'app://local/workspace.html', parent: appPage }],
    ['a frame that has gone', null],
  ])('calls from %s are rejected', async (_name, frame) => {
    expect(await call('config:get', ['language'], frame)).toMatchObject({ ok: false });
  });

  test("the message event comes first, so omitted arguments don't shift it", async () => {
    const searchPage = vi.fn();
    registrar.registerIPCInstance({ searchPage }, 'similaritySearch', ['searchPage']);
    await call('similaritySearch:searchPage', [['a'], 'b']);
    expect(searchPage).toHaveBeenCalledWith(expect.objectContaining({ senderFrame: appPage }), ['a'], 'b');
  });
});

test('a namespace that fails to register does not block the others', async () => {
  registrar.registerIPCInstance({}, 'config', ['set']);
  const cause = new AppError({ code: ['APIClient', 'Network'], message: 'API 요청 실패' });
  const getSurveys = () => {
    throw new AppError({ code: 'Survey', message: 'no surveys', cause });
  };
  registrar.autoRegisterAllIPCs(
    [bindIpcHandlers(config, { get: () => 1, set: () => {} }), bindIpcHandlers(survey, { getSurveys })],
    (error) => textOfError(error, (key) => `text of ${key}`),
  );
  expect(await call('config:get')).toEqual({ ok: true, data: 1 });
  // People read what happened, not what the code says about it.
  const error = 'text of errors:noConnection';
  expect(await call('survey:getSurveys')).toEqual({ ok: false, error, code: 'APIClient:Network' });
});

test.each([{ code: 'ENOSPC' }, { code: 'ERR_SQLITE_ERROR', errcode: 13 }])(
  'a full disk is told as such: %j',
  (fields) => {
    const cause = Object.assign(new Error('database or disk is full'), fields);
    const error = new AppError({ code: 'Project', message: 'not stored', cause });
    expect(textOfError(error, (key) => key)).toBe('errors:diskFull');
  },
);
