import { expect, test } from 'vitest';
import { isAllowed } from './is-allowed.ts';

const act = { kind: 'press', host: 'shop.example', element: 7 } as const;

test.each([
  ['Pay now (4:57)', 'Pay now (4:56)', true],
  ['Pay now (4:00)', 'Pay now (3:59)', true],
  ['10초 안에 결제', '9초 안에 결제', true],
  ['Pay £34', 'Pay £34', true],
  ['Pay £34', 'Pay £340', false],
  ['Pay £34.50 (0:10)', 'Pay £34.99 (0:09)', false],
  ['Pay now', 'Delete account', false],
  ['Delete', 'Delete 12', false],
])('consent to "%s" holds for "%s": %s', (shown, now, expected) => {
  expect(isAllowed({ ...act, label: now }, [{ ...act, label: shown }])).toBe(expected);
});

test('consent holds for one element and what it does', () => {
  const allowed = [{ ...act, label: 'Pay' }];
  const others = [
    { element: 8 },
    { host: 'evil.example' },
    { kind: 'enter' as const },
    { target: 'evil.example' },
  ];
  for (const other of others) expect(isAllowed({ ...act, label: 'Pay', ...other }, allowed)).toBe(false);
});
