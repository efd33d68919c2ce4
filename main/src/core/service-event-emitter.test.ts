import { expect, test, vi } from 'vitest';
import { ServiceEventEmitter } from './service-event-emitter.ts';

test("listeners run in order until removed, and errors don't affect the others", async () => {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  const emitter = new ServiceEventEmitter<{ opened: [name: string]; closed: [] }>();
  const heard: string[] = [];
  const stop = emitter.on('opened', async (name) => {
    heard.push(`first ${name}`);
    throw new Error('later');
  });
  emitter.on('opened', () => {
    throw new Error('at once');
  });
  emitter.on('opened', (name) => heard.push(`last ${name}`));
  expect([emitter.emit('opened', 'a'), emitter.emit('closed')]).toEqual([true, false]);
  stop();
  emitter.emit('opened', 'b');
  expect(heard).toEqual(['first a', 'last a', 'last b']);
  await expect.poll(() => print).toHaveBeenCalledTimes(3);
});
