import { app } from 'electron';
import { afterEach, expect, test, vi } from 'vitest';
import { Features } from './features.ts';

afterEach(() => {
  app.removeAllListeners('will-quit');
  vi.useRealTimers();
});

function willQuit() {
  const event = { preventDefault: vi.fn() };
  app.emit('will-quit', event as never);
  return event.preventDefault;
}

test('quitting disposes every feature once in reverse order, even if one fails', async () => {
  const disposed: string[] = [];
  const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
  const features = new Features();
  features.attach({ services: {}, dispose: () => disposed.push('log') });
  features.attach({ services: {}, dispose: async () => Promise.reject(new Error('sync')) });
  features.attach({ services: {}, dispose: () => disposed.push('pages') });
  features.endWithApplication();

  expect(willQuit()).toHaveBeenCalledOnce();
  expect(willQuit()).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(quit).toHaveBeenCalled());
  expect(disposed).toEqual(['pages', 'log']);
  expect(willQuit()).not.toHaveBeenCalled();
});

test('a feature that hangs does not block quitting', async () => {
  vi.useFakeTimers();
  const dispose = vi.fn();
  const features = new Features();
  features.attach({ services: {}, dispose });
  features.attach({ services: {}, dispose: () => new Promise(() => {}) });
  const done = features.dispose();
  await vi.advanceTimersByTimeAsync(5000);
  await done;
  expect(dispose).toHaveBeenCalledOnce();
});
