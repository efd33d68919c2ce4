import { alignSequences } from './common-subsequence.ts';

export interface DiffTextPart {
  kind: 'equal' | 'delete' | 'insert';
  text: string;
}

/** If the product of the lengths of the two changed parts is larger, the texts are shown whole. */
const maxTextDiffCells = 250_000;

const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** Compares two texts by visible characters, such as a whole emoji. Returns null if too much differs. */
export function diffText(beforeText: string, afterText: string): DiffTextPart[] | null {
  if (beforeText === afterText) return [{ kind: 'equal', text: beforeText }];
  const before = Array.from(graphemes.segment(beforeText), ({ segment }) => segment);
  const after = Array.from(graphemes.segment(afterText), ({ segment }) => segment);
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  const [deleted, inserted] = [
    before.slice(start, before.length - end),
    after.slice(start, after.length - end),
  ];
  if (deleted.length * inserted.length > maxTextDiffCells) return null;

  const parts: DiffTextPart[] = [];
  const add = (kind: DiffTextPart['kind'], text: string) => {
    const last = parts.at(-1);
    if (last?.kind === kind) last.text += text;
    else if (text) parts.push({ kind, text });
  };
  add('equal', before.slice(0, start).join(''));
  let [i, j] = [0, 0];
  for (const kind of alignSequences(deleted.length, inserted.length, (a, b) => deleted[a] === inserted[b])) {
    add(kind, (kind === 'insert' ? inserted[j] : deleted[i]) as string);
    if (kind !== 'insert') i += 1;
    if (kind !== 'delete') j += 1;
  }
  add('equal', before.slice(before.length - end).join(''));
  return parts;
}
