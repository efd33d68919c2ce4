import { deflateRawSync } from 'node:zlib';

const LETTERS = 3000;
/** People may want a list with a number for each of their seats, but none as long as this. */
const COUNTED_LETTERS = 9000;
/** What repeats itself packs into less than a tenth. Tables and lists take more. */
const MAX_SHARE = 0.1;

/** Whether a text only goes on saying the same, or counting, as small models do until they are stopped. */
export function isEndless(text: string): boolean {
  return (
    (text.length >= LETTERS && repeatsItself(text.slice(-LETTERS))) ||
    (text.length >= COUNTED_LETTERS && repeatsItself(withSteps(text.slice(-COUNTED_LETTERS))))
  );
}

function repeatsItself(text: string): boolean {
  const bytes = Buffer.from(text);
  return deflateRawSync(bytes).length < bytes.length * MAX_SHARE;
}

/** With the step from the number before in the place of each: what counts up says the same then. */
function withSteps(text: string): string {
  let before = 0;
  return text.replace(/\d+/g, (digits) => {
    const step = Number(digits) - before;
    before = Number(digits);
    return `${step}`;
  });
}
