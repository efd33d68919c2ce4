import { TextDecoder } from '@exodus/bytes/encoding.js';
import { type Block, BULLET, markedText } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { UnreadableDocument } from '../unreadable-document.ts';
import { findHeadings } from './find-headings.ts';

/** A control word with its number, a byte in hexadecimal, another control sign, a brace or plain text. */
const token = /\\([a-z]+)(-?\d+)? ?|\\'([0-9a-f]{2})|\\([^a-z])|([{}])|([^\\{}\r\n]+)/gi;

/** Groups that hold no text of the document. */
const ignored = new Set(
  'fonttbl colortbl stylesheet info pict object header headerl headerr headerf footer footerl footerr footerf nonshppict'.split(
    ' ',
  ),
);

/** Groups that hold the bullet or number before a list's item, for programs that don't know lists. */
const markGroups = new Set(['listtext', 'pntext']);

const signs: Record<string, string> = {
  par: ' ',
  tab: ' ',
  line: ' ',
  '~': ' ',
  _: '-',
  emdash: '—',
  endash: '–',
  bullet: '•',
  lquote: '‘',
  rquote: '’',
  ldblquote: '“',
  rdblquote: '”',
  '\\': '\\',
  '{': '{',
  '}': '}',
};

/** The character sets of fonts, where they are not that of the whole document. */
const charsets: Record<string, string> = {
  128: 'shift_jis',
  129: 'euc-kr',
  134: 'gbk',
  136: 'big5',
  161: 'windows-1253',
  162: 'windows-1254',
  204: 'windows-1251',
  238: 'windows-1250',
};
/** Fonts of pictures, whose letters are none. */
const SYMBOLS = '2';
const codePages: Record<string, string> = { 932: 'shift_jis', 936: 'gbk', 949: 'euc-kr', 950: 'big5' };

interface Group {
  isIgnored: boolean;
  /** How many signs follow a letter for programs that don't know it. */
  fallbackLength: number;
  encoding: string;
  isMark: boolean;
  isSymbol: boolean;
}

export function readRichText(bytes: Buffer): Layout {
  const source = bytes.toString('latin1');
  if (!source.startsWith('{\\rtf')) throw new UnreadableDocument('DamagedFile');
  const fonts = fontCharsets(source);
  const blocks: Block[] = [];
  const outer: Group[] = [];
  const codePage = /\\ansicpg(\d+)/.exec(source)?.[1] ?? '1252';
  const ownEncoding = codePages[codePage] ?? `windows-${codePage}`;
  let group: Group = {
    isIgnored: false,
    fallbackLength: 1,
    encoding: ownEncoding,
    isMark: false,
    isSymbol: false,
  };
  let text = '';
  let mark: string | undefined;
  let encoded: number[] = [];
  let toSkip = 0;
  let cells: string[] = [];

  function add(more: string): void {
    if (encoded.length > 0) {
      text += new TextDecoder(group.encoding).decode(Uint8Array.from(encoded));
      encoded = [];
    }
    text += more;
  }

  function takeText(): string {
    add('');
    const taken = text.replace(/\s+/g, ' ').trim();
    text = '';
    return taken;
  }

  function takeMarked(): { text: string; mark?: string } {
    const taken = { text: takeText(), ...(mark && { mark }) };
    mark = undefined;
    return taken;
  }

  function endMark(): void {
    const { isSymbol } = group;
    const taken = takeText();
    if (taken) mark = isSymbol || !/[\p{L}\p{N}]/u.test(taken) ? BULLET : taken;
  }

  function endParagraph(): void {
    const paragraph = takeMarked();
    if (paragraph.text) blocks.push({ kind: 'paragraph', ...paragraph });
  }

  function endRow(): void {
    const last = blocks.at(-1);
    if (last?.kind === 'table') last.rows.push(cells);
    else blocks.push({ kind: 'table', rows: [cells] });
    cells = [];
  }

  function control(word: string, value: number): void {
    if (word === '*' || ignored.has(word)) group.isIgnored = true;
    if (group.isIgnored) return;
    if (word === 'u') {
      add(String.fromCharCode(value & 0xffff));
      toSkip = group.fallbackLength;
    } else if (word === 'uc') group.fallbackLength = value;
    else if (word === 'f') {
      add('');
      const charset = fonts.get(value) ?? '';
      group.encoding = charsets[charset] ?? ownEncoding;
      group.isSymbol = charset === SYMBOLS;
    } else if (markGroups.has(word)) group.isMark = true;
    else if (word === 'cell') cells.push(markedText(takeMarked()));
    else if (word === 'row') endRow();
    else if (word === 'par' && cells.length === 0) endParagraph();
    else add(signs[word] ?? '');
  }

  for (const [, word, value, byte, sign, brace, plain = ''] of source.matchAll(token)) {
    if (brace) {
      add('');
      if (brace === '{') outer.push({ ...group });
      else {
        const isEndOfMark = group.isMark && !outer.at(-1)?.isMark;
        if (isEndOfMark) endMark();
        group = outer.pop() ?? group;
      }
    } else if (word || sign) control(word ?? sign ?? '', Number(value ?? 1));
    else if (group.isIgnored) continue;
    else if (toSkip > 0) {
      if (plain.length > toSkip) add(plain.slice(toSkip));
      toSkip = Math.max(0, toSkip - (plain.length || 1));
    } else if (byte) encoded.push(Number.parseInt(byte, 16));
    else add(plain);
  }
  endParagraph();
  return { sections: findHeadings([blocks]), pageSize: 'A4' };
}

/** The character sets of the fonts that name one. */
function fontCharsets(source: string): ReadonlyMap<number, string> {
  const fonts = source.matchAll(/\{\\f(\d+)(?!\d)[^{}]*?\\fcharset(\d+)/g);
  return new Map(Array.from(fonts, ([, font, charset = '']) => [Number(font), charset]));
}
