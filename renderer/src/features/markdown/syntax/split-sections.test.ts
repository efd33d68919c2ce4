/*
 * Holds splitSections to two promises: parsing the sections one by one gives the same blocks as
 * parsing the whole text, and adding to a text leaves every section but the last alone. A parser
 * with GFM and math is the reference for the first; the other tests compare section texts, counts
 * and definitions directly.
 */
import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { expect, test } from 'vitest';
import { splitSections } from './split-sections.ts';

const parser = unified().use(remarkParse).use(remarkGfm).use(remarkMath);

/**
 * Blocks are compared by type and source text, since the offsets of a block in a section differ
 * from those in the whole text.
 */
const blocksOf = (text: string) =>
  parser
    .parse(text)
    .children.map(({ type, position }) => [type, text.slice(position?.start.offset, position?.end.offset)]);

const blocks = [
  '# Heading',
  'A paragraph\nof two lines.',
  '- an item\n\n- another\n\n  with a paragraph\n\n      and code',
  '1. one\n\n2. two',
  '```js\nlet a;\n\n# no heading\n\n~~~\n```',
  '~~~~\n\n~~~\n\nstill code\n\n~~~~',
  '$$\n\nx\n\n$$',
  '$$y$$ and ```z```',
  '> quoted\n\n> again',
  '| a | b |\n|---|---|\n| 1 | 2 |',
  '    indented\n\n    code',
  'Setext\n===',
  '* * *',
  '2025 was a year.',
  '**Bold** begins.',
  '<br>\nText',
  '<pre>\n\n# no heading\n\n</pre>',
  '## Heading\n- and\n- list',
];

const htmlElements = new Set(['details', 'b', 'div']);
/**
 * With a length of 0 every block start passes the test in joinShortBlocks, so nothing is joined.
 */
const everyBlock = { sectionLength: 0, htmlElements };

test.each([undefined, 0])(
  'the sections of a text have the blocks that it has as a whole',
  (sectionLength) => {
    // Each block comes to stand behind every other one, and at every place of a section.
    const text = blocks.flatMap((block) => blocks.flatMap((other) => [block, other])).join('\n\n');
    const sections = splitSections(text, { sectionLength, htmlElements });
    expect(sections.length).toBeGreaterThan(3);
    expect(sections.map((section) => section.text).join('')).toBe(text);
    expect(sections.every(({ text: part, start }) => text.startsWith(part, start))).toBe(true);
    expect(sections.flatMap((section) => blocksOf(section.text))).toEqual(blocksOf(text));
  },
);

test('what is added to a text leaves all of its sections but the last as they are', () => {
  const text = blocks.join('\n\nBetween.\n\n');
  let before: string[] = [];
  for (let length = 1; length <= text.length; length++) {
    const sections = splitSections(text.slice(0, length), everyBlock).map((section) => section.text);
    // The last section of the shorter text may still grow or split, so only those before it must
    // match.
    expect(sections.slice(0, before.length - 1)).toEqual(before.slice(0, -1));
    before = sections;
  }
  // Without this, a splitter that always returned one section would pass the loop by comparing
  // empty lists.
  expect(before.length).toBeGreaterThan(blocks.length);
});

test.each([
  ['code, whatever stands in it', ['Before', '```html\n<div>\n[^1]: x\n```', 'After']],
  ['a line break', ['Before', '<br>', 'After']],
  ['an element that is closed', ['Before', '<details>\n\nHidden\n\n</details>', 'After']],
  ['elements that only code names', ['Use `<div>` here', 'After']],
  ['a comment over empty lines', ['<!-- one\n\n# two -->', 'After']],
  ['a list after a paragraph', ['Before', '- one\n\n- two', 'After']],
  ['a heading without empty lines', ['- one', '## Two\n- three', '## Four']],
])('%s keeps no other block from standing by itself', (_name, parts) => {
  // A heading needs no empty line before it, so those parts are joined by a single line break.
  for (const gap of parts.some((part) => part.startsWith('##')) ? ['\n'] : ['\n\n', '\n\n\n']) {
    expect(splitSections(parts.join(gap), everyBlock).map(({ text }) => text.trimEnd())).toEqual(parts);
  }
});

test.each(['[^1]: note', '[1]:\nhttps://a.kr'])('a text with %j stays whole', (line) => {
  // 12,000 characters are well above twice the default length of 2000, so a single section here
  // comes from findBlocks giving up, not from a short text.
  expect(splitSections(`${'text\n\n'.repeat(2000)}${line}`, { htmlElements })).toHaveLength(1);
});

test('an element that stays open holds what follows', () => {
  expect(splitSections('Before\n\n<details>\n\nOne\n\nTwo', everyBlock)).toHaveLength(2);
});

test('a link finds its definition in another section, where it is one', () => {
  const text =
    'See [the price][ Price  List], [b] and [c].\n\n[price list]: https://a.kr "A"\n[B]: <b c>\n\nNo\n[c]: d';
  const [section] = splitSections(text, everyBlock);
  // Labels match without regard to case and extra spaces, so "[ Price  List]" finds its line. The
  // line of [c] follows paragraph text and therefore defines nothing.
  expect(section?.definitions).toBe('\n\n[price list]: https://a.kr "A"\n[B]: <b c>');
  // The last section ends in an open fence, where definitions put behind it would be read as code.
  expect(splitSections(`${text}\n\n~~~\n[b]`, everyBlock).at(-1)?.definitions).toBe('');
});
