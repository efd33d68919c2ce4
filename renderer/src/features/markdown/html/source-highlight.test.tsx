// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { MarkdownRenderer } from '../markdown-renderer.tsx';
import { utf8LengthOf } from '../text-ranges.ts';

/** Shows a text with these parts of its source cited; answers what is marked, and the words within. */
function cite(text: string, ...parts: string[]) {
  const ranges = parts.map((part) => {
    const start_byte = utf8LengthOf(text.slice(0, text.indexOf(part)));
    return { start_byte, end_byte: start_byte + utf8LengthOf(part) };
  });
  const { container } = render(<MarkdownRenderer text={text} allowHtml sourceHighlightRanges={ranges} />);
  const textsOf = (selector: string) =>
    [...container.querySelectorAll(selector)].map(({ textContent }) => textContent?.trim());
  return [
    textsOf('[data-citation-source-highlight]').map((shown) => shown?.replace(/\s+/g, ' ')),
    textsOf('[data-passage]'),
  ];
}

const table = '| 제품 | 가격 |\n|---|---|\n| GW-200 | 29,900원 |\n| GW-350 | 38,900원 |';
const html = '<table><tr><td>하나</td></tr><tr><td>둘</td></tr></table>';

test.each([
  [
    'words of a paragraph',
    '# 제목\n\n첫 문장. 둘째 문장.\n\n끝',
    ['둘째 문장.'],
    ['첫 문장. 둘째 문장.'],
    ['둘째 문장.'],
  ],
  ['words across marks', '앞 **굵은 글**과 뒤', ['글**과'], ['앞 굵은 글과 뒤'], ['글', '과']],
  ['an item of a list', '- 하나\n\n- 둘 셋\n\n- 넷', ['셋'], ['둘 셋'], ['셋']],
  ['a cell of a table', table, ['29,900원'], ['GW-20029,900원'], []],
  ['a table in HTML', html, ['둘'], ['둘'], []],
  [
    'a text that hides its escapes',
    '값은 5 \\* 3 &amp; 더',
    ['3 &amp;'],
    ['값은 5 * 3 & 더'],
    ['값은 5 * 3 & 더'],
  ],
  ['two places', '하나 둘\n\n셋 넷', ['넷', '하나'], ['하나 둘', '셋 넷'], ['하나', '넷']],
  ['a file with a byte order mark', '\ufeff# 큰 제목\n\n본문 글', ['글'], ['본문 글'], ['글']],
  ['a block of code', '앞\n\n```\nlet a = 1;\n```', ['a = 1'], ['let a = 1;'], []],
  ['nothing that is shown', '가\n\n나', ['\n\n'], [], []],
])('marks %s', (_name, text, parts, blocks, words) => {
  expect(cite(text, ...parts)).toEqual([blocks, words]);
});
