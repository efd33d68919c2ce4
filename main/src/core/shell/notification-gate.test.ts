import { expect, test } from 'vitest';
import { NotificationGate } from './notification-gate.ts';

test('shows notifications at once, or the newest five after the last token is released', () => {
  const gate = new NotificationGate();
  const shown: number[] = [];
  const request = (number: number) => gate.run(() => shown.push(number));

  request(0);
  gate.suppress('computer-use');
  gate.suppress('computer-use');
  gate.suppress('other');
  for (let number = 1; number <= 7; number++) request(number);
  gate.release('computer-use');
  expect(shown).toEqual([0]);
  gate.release('other');
  expect(shown).toEqual([0, 3, 4, 5, 6, 7]);
  gate.release('other');
  expect(shown).toHaveLength(6);
});
