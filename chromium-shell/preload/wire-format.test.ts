import { expect, test } from 'vitest';
import { createWireFormat } from './wire-format.ts';

const { encode, decode } = createWireFormat();

test.each([
  [undefined],
  [[undefined, null, Number.NaN, -Infinity, 2n]],
  [{ a: undefined, list: ['array', 1], empty: {} }],
  [new Map([[{ key: 1 }, new Set([new Date(5)])]])],
  [new Float64Array([0.5]).subarray(0)],
  [new Uint8Array([1, 2, 3]).subarray(1)],
  [new Uint8Array([1, 2]).buffer],
  [new RangeError('far')],
])('%o arrives as it was', (value) => {
  const arrived = decode(encode(value));
  expect(arrived).toEqual(value);
  expect(Object.prototype.toString.call(arrived)).toBe(Object.prototype.toString.call(value));
});

test('an object’s own members arrive, its class does not', () => {
  class Point {
    x = 1;
    get double() {
      return 2;
    }
  }
  expect(decode(encode(JSON.parse('{"__proto__": 1}')))).toEqual(JSON.parse('{"__proto__": 1}'));
  expect(decode(encode(new Point()))).toStrictEqual({ x: 1 });
});

const circle: unknown[] = [];
circle.push({ circle });

test.each([[() => 1], [Symbol('a')], [Promise.resolve()], [circle], [{ deep: [new WeakMap()] }]])(
  '%o is refused',
  (value) => expect(() => encode(value)).toThrow('could not be cloned'),
);
