import type { Citation, TextRange } from '#shared/service-api/conversations.ts';
import type { PageExcerpt, RowsExcerpt, TextExcerpt } from '#shared/service-api/evidence.ts';
import type { Sheet } from '../../processing/readers/spreadsheet.ts';
import type { Passage } from '../../processing/types.ts';

/** Lines can be endless; so much is shown on either side of the cited words. */
const MAX_BYTES = 200_000;
const MAX_COLUMNS = 200;

const LINE_FEED = 10;
const fence = /^ {0,3}(```|~~~)/;

interface Lines {
  first: number;
  last: number;
}

function around({ first, last }: Lines, total: number, reach: number): Lines {
  return { first: Math.max(1, first - reach), last: Math.min(total, last + reach) };
}

/** The lines around the cited ones, which count from 1. */
export function excerptText(
  source: string,
  ranges: readonly TextRange[],
  format: TextExcerpt['format'],
  reach: number,
): TextExcerpt | null {
  const bytes = Buffer.from(source);
  const valid = ranges.filter(
    ({ start_byte, end_byte }) => start_byte < end_byte && end_byte <= bytes.length,
  );
  if (valid.length === 0) return null;
  const citedStart = Math.min(...valid.map(({ start_byte }) => start_byte));
  const citedEnd = Math.max(...valid.map(({ end_byte }) => end_byte));

  const starts = [0];
  for (let at = bytes.indexOf(LINE_FEED); at !== -1; at = bytes.indexOf(LINE_FEED, at + 1))
    starts.push(at + 1);
  if (starts.length > 1 && starts.at(-1) === bytes.length) starts.pop();
  const lineOf = (byte: number) => starts.findLastIndex((start) => start <= byte) + 1;
  const endOf = (line: number) => starts[line] ?? bytes.length;
  const textOf = (line: number) => bytes.toString('utf8', starts[line - 1], endOf(line));

  const cited = { first: lineOf(citedStart), last: lineOf(citedEnd - 1) };
  const shown = around(cited, starts.length, reach);
  if (format === 'markdown') shown.first = startOfBlock(shown.first, textOf);

  const isWithinCharacter = (at: number) => ((bytes[at] ?? 0) & 0xc0) === 0x80;
  let start = Math.max(starts[shown.first - 1] ?? 0, citedStart - MAX_BYTES);
  let end = Math.min(endOf(shown.last), citedEnd + MAX_BYTES);
  while (isWithinCharacter(start)) start++;
  while (isWithinCharacter(end)) end--;
  return {
    kind: 'text',
    format,
    text: bytes.toString('utf8', start, end),
    text_ranges: valid.map(({ start_byte, end_byte }) => ({
      start_byte: start_byte - start,
      end_byte: end_byte - start,
    })),
    first: lineOf(start),
    total: starts.length,
    cited,
  };
}

/** Cut anywhere else, a paragraph or a table would be read as something that it is not. */
function startOfBlock(line: number, textOf: (line: number) => string): number {
  const fences = Array.from({ length: line - 1 }, (_, i) => i + 1).filter((each) => fence.test(textOf(each)));
  let first = fences.length % 2 === 1 ? (fences.at(-1) ?? line) : line;
  while (first > 1 && textOf(first - 1).trim()) first--;
  return first;
}

export function excerptRows(
  { name, rows, rowCount }: Sheet,
  { row_start, row_end }: { row_start: number; row_end: number },
  reach: number,
): RowsExcerpt {
  const cited = { first: row_start, last: row_end };
  const { first, last } = around(cited, rows.length, reach);
  return {
    kind: 'rows',
    sheet_name: name,
    rows: rows.slice(first - 1, last).map((row) => row.slice(0, MAX_COLUMNS)),
    first,
    total: rowCount,
    cited,
  };
}

/** Out of what was read on the cited page. */
export function excerptPage(
  passages: readonly Passage[],
  { highlight_quotes }: Citation,
  reach: number,
): PageExcerpt | null {
  const isCited = ({ text, quotes = [text] }: Passage) => `${quotes}` === `${highlight_quotes}`;
  const place = passages.findIndex(isCited) + 1;
  if (place === 0) return null;
  const cited = { first: place, last: place };
  const { first, last } = around(cited, passages.length, reach);
  const statements = passages
    .slice(first - 1, last)
    .map(({ text, isHeading = false }) => ({ text, is_heading: isHeading }));
  return { kind: 'page', statements, first, total: passages.length, cited };
}
