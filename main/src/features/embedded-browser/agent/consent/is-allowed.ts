import { isDeepStrictEqual } from 'node:util';
import type { BrowserAct } from '#shared/embedded-browser/browser-tools.ts';

/**
 * Whether the user has agreed to this act. Labels may count down meanwhile, as "Pay now (4:57)" does, but another price
 * needs another consent.
 */
export function isAllowed(act: BrowserAct, allowed: readonly BrowserAct[]): boolean {
  return allowed.some(
    (other) =>
      isDeepStrictEqual({ ...act, label: '' }, { ...other, label: '' }) &&
      hasCountedDown(other.label, act.label),
  );
}

function hasCountedDown(from: string, to: string): boolean {
  const [before, now] = [from, to].map(withoutTime);
  if (before?.replace(/\d+/g, '0') !== now?.replace(/\d+/g, '0')) return false;
  const numbers = numbersIn(before);
  return numbersIn(now).every((number, index) => number <= (numbers[index] ?? 0));
}

/** Times count down while somebody looks at them. */
export function withoutTime(label: string): string {
  return label.replace(/\d{1,2}(:\d\d)+/g, '–');
}

function numbersIn(label = ''): number[] {
  return (label.match(/\d+/g) ?? []).map(Number);
}
