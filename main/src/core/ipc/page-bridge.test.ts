import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import { createPageBridge } from './page-bridge.ts';

function openBridge() {
  const messages = Object.assign(new EventEmitter(), {
    invoke: vi.fn(async () => ({ ok: true })),
    send: vi.fn(),
  });
  return { messages, bridge: createPageBridge(messages as never) };
}

test('exposes the methods of the contract and nothing else', () => {
  const members = Object.entries(openBridge().bridge).map(([name, member]) => [name, Object.keys(member)]);
  expect(members).toEqual(
    Object.values(ipcContractRegistry).map(({ name, methods, events }) => [
      name,
      [...methods, ...(events.length > 0 ? ['setListener'] : [])],
    ]),
  );
});

test('methods of the same name in two namespaces use separate channels', async () => {
  const { bridge, messages } = openBridge();
  const { code, computerUse } = bridge as unknown as Record<string, { stop(id: string): Promise<unknown> }>;
  await code?.stop('a');
  await computerUse?.stop('b');
  expect(messages.invoke.mock.calls).toEqual([
    ['code:stop', 'a'],
    ['computerUse:stop', 'b'],
  ]);
});

test('listeners receive only the arguments, and are removed individually', () => {
  const { bridge, messages } = openBridge();
  const callback = vi.fn();
  const stopFirst = bridge.config.setListener('changed', callback);
  bridge.config.setListener('changed', callback);
  stopFirst();
  stopFirst();
  messages.emit('config:changed', { sender: 'the message bridge' }, { key: 'k', value: 1 });
  expect(callback.mock.calls).toEqual([[{ key: 'k', value: 1 }]]);
});

test('early messages are buffered for the first listener', () => {
  const { bridge, messages } = openBridge();
  const [first, second] = [vi.fn(), vi.fn()];
  messages.emit('auth:googleOAuthError', {}, 'OLD');
  messages.emit('auth:googleOAuthError', {}, 'NEW');
  bridge.auth.setListener('googleOAuthError', first);
  bridge.auth.setListener('googleOAuthError', second);
  expect([first.mock.calls, second.mock.calls]).toEqual([[['NEW']], []]);
  messages.emit('auth:googleOAuthError', {}, 'NEXT');
  expect(first.mock.calls).toEqual([['NEW'], ['NEXT']]);

  const third = vi.fn();
  for (const key of ['a', 'b']) messages.emit('config:changed', {}, { key });
  bridge.config.setListener('changed', third);
  expect(third.mock.calls).toEqual([[{ key: 'a' }], [{ key: 'b' }]]);
});

test('a stream message is acknowledged once its listener has finished, also if it was buffered', async () => {
  const { bridge, messages } = openBridge();
  const taken = () => messages.send.mock.calls.map(([, pieceId]) => pieceId);
  const { promise: isWritten, resolve: write } = Promise.withResolvers<void>();
  messages.emit('code:terminalData', {}, 1, { id: 't', data: 'a' });
  const callback = vi.fn(() => isWritten);
  bridge.code.setListener('terminalData', callback);
  expect(callback).toHaveBeenCalledWith({ id: 't', data: 'a' });
  await Promise.resolve();
  expect(taken()).toEqual([]);
  write();
  await expect.poll(taken).toEqual([1]);
});

test('an error in one listener does not affect the others', async () => {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { bridge, messages } = openBridge();
  const second = vi.fn();
  bridge.config.setListener('changed', () => {
    throw new Error('broken');
  });
  bridge.config.setListener('changed', second);
  messages.emit('config:changed', {}, { key: 'language', value: 'en' });
  expect(second).toHaveBeenCalled();
  await expect.poll(() => print.mock.calls.length).toBe(1);
});
