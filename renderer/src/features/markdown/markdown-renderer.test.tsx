// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { fireEvent, render, waitFor } from '@testing-library/react';
import type { ComponentProps, ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { OpenRelativeLink } from '#renderer/shared/links/relative-links.ts';
import { MarkdownRenderer } from './markdown-renderer.tsx';

type Options = Omit<ComponentProps<typeof MarkdownRenderer>, 'text'>;

/**
 * The container element is answered rather than the wrapper that the testing library renders into,
 * so queries and innerHTML start at the renderer's own output.
 */
function show(text: string, options: Options = {}) {
  const { container } = render(<MarkdownRenderer text={text} {...options} />);
  return container.querySelector('.markdown-container') as HTMLElement;
}

/** The markup without what only styles and addresses need. */
function markupOf(text: string, options?: Options): string {
  // Addresses in href and src stay, so the expected strings still tell where a link ends and
  // leads. Line breaks go because they stand between blocks and say nothing here.
  return show(text, options)
    .innerHTML.replace(/ (?:target|rel|class|dir|title)="[^"]*"/g, '')
    .replace(/\n/g, '');
}

test.each([
  ['www.example.com에서 받기', '<a href="http://www.example.com">www.example.com</a>에서 받기'],
  [
    'https://a.kr/search?q=정수기 참고',
    '<a href="https://a.kr/search?q=%EC%A0%95%EC%88%98%EA%B8%B0">https://a.kr/search?q=정수기</a> 참고',
  ],
  ['**www.example.com**에서', '<strong><a href="http://www.example.com">www.example.com</a></strong>에서'],
  ['(https://a.kr/x)와', '(<a href="https://a.kr/x">https://a.kr/x</a>)와'],
  ['https://a.kr/x_(y)를', '<a href="https://a.kr/x_(y)">https://a.kr/x_(y)</a>를'],
  ['***앞 https://a.kr***가', '<em><strong>앞 <a href="https://a.kr">https://a.kr</a></strong></em>가'],
  ['[www.example.com에서](https://a.kr)', '<a href="https://a.kr">www.example.com에서</a>'],
])('an address ends where its text goes on: %s', (text, markup) => {
  expect(markupOf(text)).toBe(`<p>${markup}</p>`);
});

test('a link tells where it leads, whatever its words and its title say', () => {
  const link = show('[bank.example](https://thief.example/?a "https://bank.example")').querySelector('a');
  // MarkdownLink sets the title after it spreads the document's own properties, so the address
  // wins over the title written in the text.
  expect(link?.title).toBe('https://thief.example/?a');
});

// Square brackets around an expected formula mean that it is set apart from the text. "$x$5" and
// "$5 and $10" are no formulas: a digit follows the closing sign in one, a space precedes it in
// the other.
test.each([
  ['$x$ und $$y$$', ['x', 'y']],
  ['$ x$ \n\n $x $ \n\n $x$5 \n\n $5 and $10 \n\n \\$x$', []],
  ['\\(a\\) \\[b\\]', ['a', '[b]']],
  ['§a§ §§b§c§§', ['a', '[b§c]']],
  ['§§a§ \\(\\) \\(open', []],
  ['§1 and §2, § 3 and § 4, §§ 5 §§', []],
  ['$a\\$b$ \\(a\\\\b\\)', ['a\\$b', 'a\\\\b']],
  ['$a\nb$', ['a b']],
  ['| $x$ |\n|-|\n| \\(y\\) |', ['x', 'y']],
  ['$$\nz\n$$', ['[z]']],
  ['`$x$` \\\\(x\\\\)', []],
])('finds the formulas of %j', async (text, formulas) => {
  // The leading formula gives even the cases that expect none something to wait for. Without it,
  // an empty result could just mean that KaTeX has not been loaded yet. Tables and "$$" blocks
  // must begin a line of their own, hence the empty line before them.
  const shown = show(`$first$ ${text.startsWith('|') || text.startsWith('$$\n') ? '\n\n' : ''}${text}`);
  await waitFor(() => expect(shown.querySelector('.katex')).not.toBeNull());
  // KaTeX keeps the source of a formula in the annotation element of its MathML, so this compares
  // what was parsed and not how it is drawn.
  const found = [...shown.querySelectorAll('annotation')].map(({ textContent, parentElement }) => {
    const source = textContent?.replace(/\s/g, ' ');
    return parentElement?.closest('.katex-display') ? `[${source}]` : source;
  });
  expect(found).toEqual(['first', ...formulas]);
});

test('a formula with a mistake shows it, and the text goes on', async () => {
  const shown = show('$\\frac{1$ **goes on**');
  // Were the mistake thrown instead, the section's ErrorCatcher would show the whole text as
  // written, and the strong element below would be missing.
  await waitFor(() => expect(shown.querySelector('.katex-error')?.textContent).toBe('\\frac{1'));
  expect(shown.querySelector('strong')?.textContent).toBe('goes on');
});

test('a text full of open brackets is read through once, not once for each', () => {
  const text = '\\(a '.repeat(20_000);
  // The text has 4 × 20,000 = 80,000 characters. Each "\(" turns into an escaped "(" and loses its
  // backslash, and the last space is trimmed: 80,000 - 20,000 - 1 = 59,999.
  expect(show(text).textContent).toHaveLength(text.length - 20_000 - 1);
});

test('each block is read from the side where its own script begins', () => {
  const blocks = show('مرحبا\n\n> 하나').querySelectorAll('[dir="auto"]');
  // The paragraph within the quotation gets no direction of its own, because followTextDirection
  // skips what is inside a block that it has marked.
  expect(Array.from(blocks, ({ tagName }) => tagName)).toEqual(['P', 'BLOCKQUOTE']);
});

test('emphasis works beside Korean, tildes when they are wanted', () => {
  // By the standard rules "**" can't close between ")" and a letter, so this case fails without
  // the plugin for CJK text.
  expect(markupOf('**정수기(GW-200)**를 ~~샀다~~')).toBe(
    '<p><strong>정수기(GW-200)</strong>를 <del>샀다</del></p>',
  );
  expect(markupOf('10~20, ~~30~~', { disableStrikethrough: true })).toBe('<p>10~20, ~~30~~</p>');
});

test('without parsing, harmless tags shape the text and all others show', () => {
  const text = '<u onclick="a()">x<b>y</b></u><br><i>open <iframe src="a"></iframe>';
  // The "i" is never closed and so stays text, while "br" needs no partner. An iframe shows as
  // text even though it is closed.
  expect(markupOf(text)).toBe(
    '<p><u>x<b>y</b></u><br>&lt;i&gt;open &lt;iframe src="a"&gt;&lt;/iframe&gt;</p>',
  );
});

test('parsed HTML keeps what documents need and loses what acts', () => {
  const png = 'data:image/png;base64,AA==';
  const shown = show(
    `<table><colgroup><col width="80" onclick="a()"></colgroup><caption>Sales</caption><tr><td>1</td></tr></table>

<img src="${png}" onerror="a()"> <a href="data:text/html,x">x</a> <a href="javascript:a()">y</a>
<script>a()</script><style>body { display: none }</style><form action="https://a.kr"><input name="q"></form>
<iframe src="https://a.kr"></iframe><svg><a href="https://a.kr"><circle onload="a()"/></a></svg><b id="root">z</b>`,
    { allowHtml: true },
  );
  expect(shown.querySelector('col')?.outerHTML).toBe('<col width="80">');
  expect(shown.querySelector('caption')?.textContent).toBe('Sales');
  // The empty alt is the default of MarkdownImage. The embedded picture passes because allowHtml
  // brings in the address rule that lets such images through.
  expect(shown.querySelector('img')?.outerHTML).toBe(`<img alt="" src="${png}">`);
  const addresses = [...shown.querySelectorAll('a')].map((link) => link.getAttribute('href'));
  // The links to "data:" and "javascript:" lose their addresses and become spans. The one left
  // stood in the svg, whose tags are dropped while the link inside survives.
  expect(addresses).toEqual(['https://a.kr']);
  expect(shown.querySelector('script, style, form, iframe, svg, circle, [onclick], [id="root"]')).toBeNull();
});

test.each([
  ['quotations', `${'>'.repeat(5000)} deep`],
  ['lists', `${'- '.repeat(5000)}deep`],
  ['emphasis', `${'*a '.repeat(5000)}deep${' a*'.repeat(5000)}`],
  ['links', `${'['.repeat(5000)}deep${'](b)'.repeat(5000)}`],
  ['elements', `${'<div>'.repeat(5000)}deep${'</div>'.repeat(5000)}`],
])('%s within each other without end show as they are written, and the text goes on', (_name, text) => {
  // Any value of isGrowing but undefined sets the section length to 0, which lets the deep block
  // fall into a section apart from its neighbours. Otherwise they would show as source together
  // with it.
  const shown = show(`**Before**\n\n${text}\n\n**After**`, { isGrowing: false, allowHtml: true });
  expect(shown.textContent).toContain(text);
  expect([...shown.querySelectorAll('strong')].map(({ textContent }) => textContent)).toEqual([
    'Before',
    'After',
  ]);
});

test('of a long table that grows, only the end is drawn again', () => {
  const rows = Array.from({ length: 500 }, (_, i) => `| Filter ${i} | ${i} |`);
  const textOf = (count: number) =>
    ['| Part | [Price][1] |', '|---|--:|', ...rows.slice(0, count), '', '[1]: https://a.kr'].join('\n');
  const Cell = vi.fn(({ children }: { children?: ReactNode }) => <td>{children}</td>);
  // This object must be the same in both renders. A new one would change the components of every
  // part, and all of them would be drawn again.
  const components = { td: Cell };
  const element = (count: number) => (
    <MarkdownRenderer text={textOf(count)} isGrowing components={components} />
  );
  const { container, rerender } = render(element(499));
  // Forgets the 998 cells of the first drawing, so that the count below covers the added row's
  // update alone.
  Cell.mockClear();
  rerender(element(500));
  expect(Cell.mock.calls.length).toBeLessThan(200);
  // One table, one head and one link make three: the parts must not show tables or heads of their
  // own. The link also proves that a definition from the end of the text reaches the head.
  expect(container.querySelectorAll('table, thead, th a[href="https://a.kr"]')).toHaveLength(3);
  expect([...container.querySelectorAll('tbody tr')].map(({ textContent }) => textContent)).toEqual(
    rows.map((_, i) => `Filter ${i}${i}`),
  );
});

test('a long log without empty lines is one paragraph, with the cited words marked in it', () => {
  const lines = Array.from({ length: 400 }, (_, i) => `[12:00:00] GET /item_${i} **ok** in ${i} ms`);
  const text = lines.join('\n');
  // All characters here are ASCII, so the index in code units is also the byte offset. The range
  // covers the 9 characters of "/item_300".
  const start_byte = text.indexOf('/item_300');
  const shown = show(text, { sourceHighlightRanges: [{ start_byte, end_byte: start_byte + 9 }] });
  expect(shown.querySelectorAll('p')).toHaveLength(1);
  expect(shown.textContent?.trim()).toBe(text.replaceAll('**', ''));
  expect([...shown.querySelectorAll('mark')].map(({ textContent }) => textContent)).toEqual(['/item_300']);
});

// "&" vanishes and leaves the spaces on both sides, hence two hyphens. The second heading "Teil"
// is found as "teil-1", since the first has the plain name.
test.each([
  ['#preise--bedingungen-2025', 'Preise & Bedingungen (2025)'],
  ['#%EA%B0%80%EA%B2%A9', '가격'],
  ['#teil-1', 'Teil'],
])('a link to "%s" leads to its heading', (address, words) => {
  const headings = '# Preise & Bedingungen (2025)\n\n# 가격\n\n## Teil\n\n## Teil';
  const text = show(`[there](${address})\n\n${headings}`);
  const shown: Element[] = [];
  // jsdom does not implement scrolling into view, so this stands in and records the element that
  // it is called on.
  Element.prototype.scrollIntoView = function () {
    shown.push(this);
  };
  fireEvent.click(text.querySelector('a') as Element);
  expect(shown.map(({ textContent }) => textContent)).toEqual([words]);
  // Both headings "Teil" have the same words, so the element itself is compared: it must be the
  // last one.
  expect(shown[0]).toBe([...text.querySelectorAll('h1, h2')].findLast((h) => h.textContent === words));
});

test('a link to a file beside the text is left to who shows it', () => {
  const open = vi.fn();
  const text = '[prices](../prices.md) [site](https://a.kr) [mail](mailto:a@b.kr)';
  const { container } = render(<MarkdownRenderer text={text} />, {
    wrapper: ({ children }) => <OpenRelativeLink value={open}>{children}</OpenRelativeLink>,
  });
  const clicks = [...container.querySelectorAll('a')].map((link) => fireEvent.click(link));
  // fireEvent.click answers false when the default was prevented, which happens for the relative
  // link and leaves the other two to the browser.
  expect(clicks).toEqual([false, true, true]);
  expect(open.mock.calls).toEqual([['../prices.md']]);
});

test('blocks bear the numbers of their lines, also in a text that is parsed in parts', () => {
  const text = `# Title\n\n${'word '.repeat(1000)}\n\n- a\n- b\n\n  c\n\n| x | y |\n| - | - |\n| 1 | 2 |\n`;
  const blocks = [...show(text, { firstLine: 41 }).querySelectorAll<HTMLElement>('[data-line]')];
  expect(blocks.map(({ dataset, parentElement }) => `${dataset.line} ${parentElement?.tagName}`)).toEqual([
    '41 H1',
    '43 P',
    '45 P',
    '46 P',
    '48 P',
    '50 TH',
    '52 TD',
  ]);
  expect(show(text).querySelector('[data-line]')).toBeNull();
});
