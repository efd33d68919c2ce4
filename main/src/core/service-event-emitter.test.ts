import { expect, test, vi } from 'vitest';
import { ServiceEventEmitter } from './service-event-emitter.ts';

test('listeners run in order; only what fails at once reaches the emitter', async () => {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  const emitter = new ServiceEventEmitter<{ opened: [name: string]; closed: [] }>();
  const heard: string[] = [];
  emitter
    .on('opened', async (name) => {
      heard.push(`first ${name}`);
      throw new Error('later');
    })
    .on('opened', (name) => heard.push(`second ${name}`));
  expect([emitter.emit('opened', 'a'), emitter.emit('closed')]).toEqual([true, false]);
  expect(heard).toEqual(['first a', 'second a']);
  await vi.waitFor(() => expect(print).toHaveBeenCalledOnce());

  emitter.on('closed', () => {
    throw new Error('at once');
  });
  expect(() => emitter.emit('closed')).toThrow('at once');
});
