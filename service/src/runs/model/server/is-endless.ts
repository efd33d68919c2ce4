import { deflateRawSync } from 'node:zlib';

const LETTERS = 3000;
/** What repeats itself packs into less than a tenth, also where it counts up. Tables and lists take more. */
const MAX_SHARE = 0.1;

/** Whether a text only goes on saying the same, as small models do until they are stopped. */
export function isEndless(text: string): boolean {
  if (text.length < LETTERS) return false;
  const end = Buffer.from(text.slice(-LETTERS));
  return deflateRawSync(end).length < end.length * MAX_SHARE;
}
