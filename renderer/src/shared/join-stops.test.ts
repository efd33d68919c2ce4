import { expect, test } from 'vitest';
import { joinStops } from './join-stops.ts';

test('each one is called once, the last first, also when others fail', () => {
  const called: string[] = [];
  const stop = joinStops([
    () => called.push('first'),
    () => {
      throw new Error('broken');
    },
    () => called.push('last'),
  ]);
  expect(stop).toThrow('broken');
  stop();
  expect(called).toEqual(['last', 'first']);
});
