import { EventEmitter } from 'node:events';
import { expect, test } from 'vitest';
import { WindowList } from './window-list.ts';

test('a window that has closed stays away, also when its page still tells of its focus', () => {
  const [first, second] = [1, 2].map((id) =>
    Object.assign(new EventEmitter(), { id, isVisible: () => true }),
  );
  const list = new WindowList<NonNullable<typeof first>>();
  if (!first || !second) return;
  for (const window of [first, second]) list.add(window);
  list.focus(second);
  list.remove(second);
  list.focus(second);
  expect([list.all, list.focused]).toEqual([[first], first]);
});
