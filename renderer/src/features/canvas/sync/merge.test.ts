// @vitest-environment jsdom
import type { Node } from '@tiptap/pm/model';
import { expect, test } from 'vitest';
import { canvasSchema } from '../model/extensions.ts';
import { htmlOf, readDocument } from '../model/html.ts';
import { RandomDocument } from '../model/testing/random-document.ts';
import { areAlike } from './content.ts';
import { merge } from './merge.ts';

/**
 * The number of random document pairs; a higher value in the environment searches more widely but
 * takes longer.
 */
const SEEDS = Number(process.env.CANVAS_SEEDS ?? 100);

test('if only one side has changed a text, that side’s text is the result', () => {
  for (let seed = 1; seed <= SEEDS; seed += 1) {
    const [base, other] = [new RandomDocument(seed).doc(), new RandomDocument(seed + 1).doc()];
    // Covers a change by me alone, by the others alone, and the same change by both, which must
    // not be added twice. No winner is passed, so a contradiction found in any of them would give
    // null and fail.
    for (const [mine, theirs] of [
      [other, base],
      [base, other],
      [other, other],
    ] as const) {
      const merged = merge(base, mine, theirs);
      // Block ids and empty paragraphs at the end are ignored here, since `areAlike` leaves them
      // out.
      if (!merged || !areAlike(merged, other)) {
        // Compares HTML only after a mismatch, to get a readable difference. If the HTML happens
        // to be equal, this passes, and the error below still makes the test fail.
        expect(merged && htmlOf(merged), `seed ${seed}`).toBe(htmlOf(other));
        throw new Error('Alike in HTML only');
      }
    }
  }
});

const read = (html: string) => readDocument(canvasSchema, html);
/**
 * Numbers the lines from 1 by their place, so that the same line has the same id in the base and
 * on both sides as long as no line before it is added or removed. Cases that move lines write
 * their ids by hand.
 */
const stamp = (...texts: string[]) =>
  texts.map((text, index) => `<p data-nid="${index + 1}">${text}</p>`).join('');
/**
 * Items count from 10 and their paragraphs from 20, which keeps the ids of short lists apart from
 * each other and from those of `stamp`.
 */
const list = (...items: string[]) =>
  `<ul>${items.map((text, index) => `<li data-nid="${index + 10}"><p data-nid="${index + 20}">${text}</p></li>`).join('')}</ul>`;
const table = (...rows: string[][]) =>
  `<table>${rows.map((row) => `<tr>${row.map((text) => `<td><p>${text}</p></td>`).join('')}</tr>`).join('')}</table>`;

// Each row holds the base, my side, their side and the merged HTML. At the same place their words
// come first, as in “a theirs mine”, because `mergePieces` pushes their run before mine. In the
// deleted line, “b” and “c” are gone on my side, but the line itself stays for the word written in
// it, which leaves “theirs ” with its space. Both halves of a split line carry id 1, as they do in
// the editor until the next save.
test.each([
  [
    'words in one line',
    stamp('a b c'),
    stamp('a mine b c'),
    stamp('a b theirs c'),
    '<p>a mine b theirs c</p>',
  ],
  ['words at the same place', stamp('a'), stamp('a mine'), stamp('a theirs'), '<p>a theirs mine</p>'],
  [
    'a line split where the other writes',
    stamp('a b'),
    '<p data-nid="1">a</p><p data-nid="1">b</p>',
    stamp('a b theirs'),
    '<p>a</p><p>b theirs</p>',
  ],
  [
    'a new line above one that the other writes in',
    stamp('a b'),
    '<p data-nid="1">mine</p><p data-nid="1">a b</p>',
    stamp('theirs a b'),
    '<p>mine</p><p>theirs a b</p>',
  ],
  ['two lines joined', stamp('a', 'b'), stamp('a b'), stamp('a', 'b theirs'), '<p>a b theirs</p>'],
  [
    'a line deleted in which the other writes',
    stamp('a', 'b c', 'd'),
    '<p data-nid="1">a</p><p data-nid="3">d</p>',
    stamp('a', 'b theirs c', 'd'),
    '<p>a</p><p>theirs </p><p>d</p>',
  ],
  [
    'new lines at the same place',
    stamp('a'),
    stamp('a', 'mine'),
    stamp('a', 'theirs'),
    '<p>a</p><p>theirs</p><p>mine</p>',
  ],
  [
    'a line that became an item',
    stamp('a', 'b'),
    `${stamp('a')}<ul><li><p data-nid="2">b</p></li></ul>`,
    stamp('a', 'b theirs'),
    '<p>a</p><ul><li><p>b theirs</p></li></ul>',
  ],
  [
    'items at the end of a list',
    list('a'),
    list('a', 'mine'),
    list('a', 'theirs'),
    '<ul><li><p>a</p></li><li><p>theirs</p></li><li><p>mine</p></li></ul>',
  ],
  [
    'the first item gone, and a new one behind it',
    list('a', 'b'),
    '<ul><li data-nid="11"><p data-nid="21">b</p></li></ul>',
    '<ul><li data-nid="10"><p data-nid="20">a</p></li><li><p>theirs</p></li><li data-nid="11"><p data-nid="21">b</p></li></ul>',
    '<ul><li><p>theirs</p></li><li><p>b</p></li></ul>',
  ],
  [
    'a row and a column',
    table(['a', 'b']),
    table(['a', 'b'], ['c', 'd']),
    table(['a', 'b', 'theirs']),
    table(['a', 'b', 'theirs'], ['c', 'd', '']),
  ],
  [
    'a word bold, and another beside it',
    stamp('a b'),
    stamp('<strong>a</strong> b'),
    stamp('a theirs b'),
    '<p><strong>a</strong> theirs b</p>',
  ],
  [
    'a heading made and written in',
    stamp('a'),
    '<h2 data-nid="1">a</h2>',
    stamp('a theirs'),
    '<h2>a theirs</h2>',
  ],
  ['the same word typed twice', stamp('a'), stamp('a x'), stamp('a x'), '<p>a x</p>'],
  [
    'the empty line after a list',
    list('a'),
    `${list('a')}<p></p>`,
    list('a', 'theirs'),
    '<ul><li><p>a</p></li><li><p>theirs</p></li></ul>',
  ],
  [
    'lines of code that became paragraphs',
    '<pre data-nid="1"><code>a\nb</code></pre>',
    '<pre data-nid="1"><code>a\nb mine</code></pre>',
    '<p data-nid="1">a</p><p data-nid="2">b</p>',
    '<p>a</p><p>b mine</p>',
  ],
  [
    'a line that both bring back',
    stamp('a'),
    stamp('a', 'b'),
    '<p data-nid="1">a</p><p data-nid="2">b</p><p data-nid="3">c</p>',
    '<p>a</p><p>b</p><p>c</p>',
  ],
  ['Chinese in one line', stamp('我们走'), stamp('我们快走'), stamp('他我们走'), '<p>他我们快走</p>'],
])('both changes are kept: %s', (_case, base, mine, theirs, merged) => {
  // Ids, styles and tbody tags are removed before comparing, so these cases check only the text
  // and its structure. A null result is passed on as it is and fails the comparison.
  const result = merge(read(base), read(mine), read(theirs));
  expect(result && htmlOf(result).replace(/ (data-nid|style)="[^"]*"|<\/?tbody>/g, '')).toBe(merged);
});

// Only “Friday” is replaced on both sides, by “Monday” and by “Sunday”, and this alone makes the
// result null.
test('if both replaced the same words, there is no result without a winner', () => {
  const [base, mine, theirs] = [
    stamp('on Friday at nine', 'b'),
    stamp('on Monday at nine', 'b'),
    stamp('on Sunday at nine sharp', 'b c'),
  ].map(read) as [ReturnType<typeof read>, ReturnType<typeof read>, ReturnType<typeof read>];
  expect(merge(base, mine, theirs)).toBe(null);
  // The winner decides only the contradicting change: “sharp” and “c” come from their side and
  // stay even if mine wins. The text reads “sharpb” because `textContent` puts nothing between
  // paragraphs.
  expect(merge(base, mine, theirs, 'mine')?.textContent).toBe('on Monday at nine sharpb c');
  expect(merge(base, mine, theirs, 'theirs')?.textContent).toBe('on Sunday at nine sharpb c');
});

// My side adds 150 paragraphs of 1,000 words in a single run. Passing so many pieces as arguments
// of one `push` could exceed the limit of the engine, which is why `mergePieces` adds them one by
// one.
test('a very long text is merged', () => {
  const paragraph = `<p>${'word '.repeat(1000)}</p>`;
  const [base, theirs] = ['<p>a</p>', '<p>b</p>'].map(read) as [Node, Node];
  const mine = read(`<p>a</p>${paragraph.repeat(150)}`);
  // Their “b” replaces “a” and the 150 new paragraphs follow it, which makes 151. The two changes
  // touch but share no words of the base, so no winner is needed.
  expect(merge(base, mine, theirs)?.childCount).toBe(151);
});
