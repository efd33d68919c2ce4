import { app } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Shutdown } from './shutdown.ts';

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  app.removeAllListeners('will-quit');
  vi.useRealTimers();
});

function willQuit() {
  const event = { preventDefault: vi.fn() };
  app.emit('will-quit', event as never);
  return event.preventDefault;
}

test('the quit waits once for every service, in order, whatever happens to one of them', async () => {
  const disposed: string[] = [];
  const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
  new Shutdown([
    { dispose: async () => Promise.reject(new Error('sync')) },
    { dispose: async () => void disposed.push('log') },
  ]).init();

  expect(willQuit()).toHaveBeenCalledOnce();
  expect(willQuit()).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(quit).toHaveBeenCalled());
  expect(disposed).toEqual(['log']);
  expect(willQuit()).not.toHaveBeenCalled();
});

test('a service that hangs does not keep the process', async () => {
  vi.useFakeTimers();
  const dispose = vi.fn(async () => {});
  const done = new Shutdown([{ dispose: () => new Promise(() => {}) }, { dispose }]).dispose();
  await vi.advanceTimersByTimeAsync(5000);
  await done;
  expect(dispose).toHaveBeenCalledOnce();
});
