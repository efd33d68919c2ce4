import { expect, test } from 'vitest';
import { serializeConsoleValue, summarizeConsoleArguments } from './serialize-console.ts';

const shared = { a: 1 };
const loop: Record<string, unknown> = { name: 'loop' };
loop.self = loop;

test.each([
  ['a text, cut', 'x'.repeat(1200), 'x'.repeat(1000)],
  ['an address with a token', 'GET /f?token=abc&x=1', 'GET /f?token=[redacted]&x=1'],
  ['nothing', undefined, undefined],
  ['a big integer', 12n, '12n'],
  ['a symbol', Symbol('s'), 'Symbol(s)'],
  ['a function without name', (() => () => {})(), '[Function anonymous]'],
  ['a long list', [1, 2, 3, 4, 5, 6, 7, 8, 9], [1, 2, 3, 4, 5, 6, 7, 8]],
  ['a cycle', loop, { name: 'loop', self: '[circular]' }],
  ['a record in two places', { x: shared, y: shared }, { x: { a: 1 }, y: { a: 1 } }],
  ['deep records', { b: { c: { d: { e: 1 } } } }, { b: { c: { d: '[max-depth]' } } }],
  ['secrets', { password: 'p', hasToken: true }, { password: '[redacted]', hasToken: true }],
])('%s', (_name, value, expected) => {
  expect(serializeConsoleValue(value, 0, [])).toEqual(expected);
});

test('an error keeps its name, its message without secrets and its stack', () => {
  expect(serializeConsoleValue(new TypeError('GET ?access_token=abc'), 0, [])).toEqual({
    kind: 'error',
    name: 'TypeError',
    message: 'GET ?access_token=[redacted]',
    stackPreview: expect.stringContaining('TypeError'),
  });
});

test('more than eight arguments are counted', () => {
  const { message, arguments: kept } = summarizeConsoleArguments([
    'a',
    undefined,
    3,
    { b: 1 },
    5,
    6,
    7,
    8,
    9,
    10,
  ]);
  expect(message).toBe('a undefined 3 {"b":1} 5 6 7 8 ... (+2 args)');
  expect(kept).toHaveLength(9);
  expect(kept[8]).toEqual({ kind: 'omitted', count: 2 });
});
