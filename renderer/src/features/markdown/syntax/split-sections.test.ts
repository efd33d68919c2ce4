import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { expect, test } from 'vitest';
import { splitSections } from './split-sections.ts';

const parser = unified().use(remarkParse).use(remarkGfm).use(remarkMath);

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
];

test.each([undefined, 0])(
  'the sections of a text have the blocks that it has as a whole',
  (sectionLength) => {
    // Each block comes to stand behind every other one, and at every place of a section.
    const text = blocks.flatMap((block) => blocks.flatMap((other) => [block, other])).join('\n\n');
    const sections = splitSections(text, sectionLength);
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
    const sections = splitSections(text.slice(0, length), 0).map((section) => section.text);
    expect(sections.slice(0, before.length - 1)).toEqual(before.slice(0, -1));
    before = sections;
  }
  expect(before.length).toBeGreaterThan(blocks.length);
});

test('what stands in code says nothing about the rest', () => {
  const code = '```html\n<p>\n[1]: x\n```';
  expect(splitSections(['Before', code, 'After'].join('\n\n'), 0)).toHaveLength(3);
});

test.each(['[1]: https://a.kr', '[^1]: note', '<details>'])('a text with %s stays whole', (line) => {
  expect(splitSections(`${'text\n\n'.repeat(2000)}${line}`)).toHaveLength(1);
});
