// @vitest-environment jsdom
import { describe, expect, test } from 'vitest';
import { normalizeCellColor, normalizeCssBorder, parseCellStyle } from './cell-style.ts';
import { columnWidthPercent, evenColumnWidths, readColumnWidths } from './column-widths.ts';
import { canonicalizeCanvasHtml } from './html.ts';

/**
 * The attributes follow the tag name directly, so they must begin with a space.
 */
const cell = (content: string, attributes = '') =>
  `<table><tbody><tr><td${attributes}>${content}</td></tr></tbody></table>`;

describe('the stored form of a canvas', () => {
  // Each row holds a name, the markup that comes in and the exact markup that must be stored.
  test.each([
    ['nothing', '', '<p></p>'],
    ['a whole document', '<!doctype html><html><body class="x"><p>a</p></body></html>', '<p>a</p>'],
    [
      'line breaks in the markup',
      '<p>\n  a\n  <b>b</b>\n</p>\n<p>c</p>\n',
      '<p>a <strong>b</strong></p><p>c</p>',
    ],
    ['typed spaces', '<p>    a  b</p>', '<p>    a  b</p>'],
    [
      'ids of the service',
      '<p data-nid="7">a</p><p data-nid="0">b</p><p data-nid="2.5">c</p>',
      '<p data-nid="7">a</p><p>b</p><p>c</p>',
    ],
    ['empty paragraphs at the end', '<h1>a</h1><p></p><p></p>', '<h1>a</h1>'],
    ['scripts', '<p onclick="x()">a<script>x()</script></p><style>p {}</style>', '<p>a</p>'],
    ['links that run code', '<p><a href="javascript:x()">a</a></p>', '<p>a</p>'],
  ])('%s', (_case, html, expected) => {
    // The whole string is compared, so a changed order of attributes or an extra space fails, too.
    expect(canonicalizeCanvasHtml(html)).toBe(expected);
  });

  // Only parts of the result are listed here, since the table around them is written with
  // attributes of its own.
  test.each([
    ['a list', '<ul><li>a</li><li><p data-nid="4">b</p></li></ul>', ['<p>a</p>', '<p data-nid="4">b</p>']],
    ['a heading beside text', 'a<h2>b</h2><b>c</b>', ['<p>a</p>', '<p>b</p>', '<p><strong>c</strong></p>']],
    ['code', '<pre><code>a\nb</code></pre>', ['<p>a<br>b</p>']],
    ['a table', '<table><tr><td>a</td><td>b</td></tr></table>', ['<p>a</p>', '<p>b</p>']],
    ['a picture', '<img src="https://a.example/b.png">', ['<img src="https://a.example/b.png">']],
  ])('%s in a cell stays in it', (_case, content, expected) => {
    const html = canonicalizeCanvasHtml(cell(content));
    // Exactly one table must remain. In the row with a table inside the cell the input has two, so
    // the inner one must have become paragraphs.
    expect(html.match(/<table/g)).toHaveLength(1);
    for (const part of expected) expect(html).toContain(part);
    // Converting the result once more must change nothing, or a canvas would differ after each
    // save.
    expect(canonicalizeCanvasHtml(html)).toBe(html);
  });

  test('the font weight of a cell is applied to its text', () => {
    expect(canonicalizeCanvasHtml(cell('a', ' style="font-weight: bold"'))).toContain(
      '<td><p><strong>a</strong></p></td>',
    );
    // A normal weight wins over bold text in the cell: with the mark still there, the paragraph
    // would begin with a strong tag and not match.
    expect(canonicalizeCanvasHtml(cell('<b>a</b>', ' style="font-weight: 400"'))).toContain('<p>a</p>');
  });

  test('a cell spans no more rows than there are', () => {
    // The table has a single row, so no more than one row is left for the cell to span.
    const html = canonicalizeCanvasHtml(cell('a', ' rowspan="1000000000" colspan="3"'));
    expect(html).not.toContain('rowspan="1000000000"');
  });
});

test('column widths are read from the canvas’s own attribute or the columns, and scaled to the total', () => {
  // The second cell spans two columns, so the table has three, and a list of widths must have
  // three entries to fit.
  const table = (attributes: string, columns = '') => {
    const container = document.createElement('div');
    container.innerHTML = `<table ${attributes}>${columns}<tr><td>a</td><td colspan="2">b</td></tr></table>`;
    return readColumnWidths(container.firstChild as HTMLElement);
  };
  const columns = '<colgroup><col style="width: 30%"><col width="30%"><col width="60"></colgroup>';
  // The total is 10000. A third of it is rounded down to 3333, and the last column takes the
  // remaining 3334.
  expect(table('data-canvas-col-widths="1, 1,1"')).toEqual([3333, 3333, 3334]);
  // Two widths don't fit three columns, so the columns themselves are read. Their numbers 30, 30
  // and 60 add up to 120, which makes shares of 2500, 2500 and 5000.
  expect(table('data-canvas-col-widths="5000,5000"', columns)).toEqual([2500, 2500, 5000]);
  // The number of widths fits here, but a width of zero makes the whole list invalid.
  expect(table('data-canvas-col-widths="0,5000,5000"')).toBe(null);
  expect(table('', '<colgroup><col width="30%"><col><col width="60"></colgroup>')).toBe(null);
  // 10000 / 7 is rounded down to 1428, and the last column gets 10000 - 6 * 1428 = 1432. The
  // percentage is expected with its floating-point error.
  expect([evenColumnWidths(7), columnWidthPercent(3334)]).toEqual([
    [1428, 1428, 1428, 1428, 1428, 1428, 1432],
    '33.339999999999996%',
  ]);
});

// Opacity is dropped, but a fully transparent colour counts as none. Every plain object inherits a
// property called "constructor", so a lookup of colour names must not find that one.
test.each([
  ['RGBA( 255, 0,0 , 0.5)', '#ff0000'],
  ['rgba(0, 0, 0, 0)', null],
  ['rgb(256, 0, 0)', null],
  ['#ABC', '#aabbcc'],
  [' White', '#ffffff'],
  ['constructor', null],
  ['var(--x)', null],
  ['url (x)', null],
])('the colour %s of a cell is %s', (color, expected) => {
  expect(normalizeCellColor(color)).toBe(expected);
});

test('a border is kept as it is written, unless it is too long or could load something', () => {
  // Spaces are trimmed and joined, while the case of the letters stays.
  expect(normalizeCssBorder(' 1px  solid #D1D5DB ')).toBe('1px solid #D1D5DB');
  expect([
    normalizeCssBorder('x'.repeat(81)),
    normalizeCssBorder('url(x)'),
    normalizeCssBorder('a/b'),
  ]).toEqual([null, null, null]);
  expect(parseCellStyle('border: 1px solid #d1d5db; border-left: none')).toEqual({
    border: '1px solid #d1d5db',
    borderLeft: 'none',
  });
});
