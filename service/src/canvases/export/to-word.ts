import {
  AlignmentType,
  BorderStyle,
  Document,
  ExternalHyperlink,
  HeadingLevel,
  ImageRun,
  type INumberingOptions,
  type IParagraphOptions,
  LevelFormat,
  LineRuleType,
  Packer,
  Paragraph,
  type ParagraphChild,
  Table,
  TableCell,
  TableRow,
  TextRun,
  WidthType,
} from 'docx';
import { bullets, numberings, ofLevel } from './list-signs.ts';
import { pictureSize } from './picture-size.ts';
import { type Cell, type Inline, type ListItem, type RichBlock, sides } from './rich-text.ts';

const TWIPS_A_POINT = 20;
/** The width of the text on A4 paper with margins of an inch. */
const TEXT_WIDTH = 9026;
const INDENT = 18 * TWIPS_A_POINT;
/** The same width in pixels, at 96 per inch. */
const PICTURE_WIDTH = Math.floor((TEXT_WIDTH / TWIPS_A_POINT / 72) * 96);
const DEEPEST_LEVEL = 8;

const headings = [
  HeadingLevel.HEADING_1,
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
  HeadingLevel.HEADING_4,
  HeadingLevel.HEADING_5,
  HeadingLevel.HEADING_6,
] as const;

const grey = { style: BorderStyle.SINGLE, size: 4, color: 'BBBBBB' };
const strong = { style: BorderStyle.SINGLE, size: 12, color: '6B7280' };

type Child = Paragraph | Table;

type ListStyle = INumberingOptions['config'][number];

/** What the document needs for its lists. */
interface Numbering {
  styles: Map<string, ListStyle>;
  /** Without an instance of its own, a numbered list would continue the one before it. */
  instances: number;
}

/** The numbers of a list, which those of the lists within it are a part of. */
interface Numbers {
  reference: string;
  instance: number;
}

export function toWord(blocks: readonly RichBlock[]): Promise<Buffer> {
  const font = { ascii: 'Arial', hAnsi: 'Arial', cs: 'Arial', eastAsia: 'Malgun Gothic' };
  const numbering: Numbering = { styles: new Map([['bullets', toLevels('bullets')]]), instances: 0 };
  const children = toChildren(blocks, numbering);
  const document = new Document({
    numbering: { config: [...numbering.styles.values()] },
    styles: {
      default: {
        document: {
          run: { font, size: 22, language: { value: 'en-US', eastAsia: 'ko-KR' } },
          paragraph: {
            spacing: { after: 8 * TWIPS_A_POINT, line: 300, lineRule: LineRuleType.AUTO },
            // The space that Word adds between Chinese characters and numbers is a mistake in Korean ("12만").
            autoSpaceEastAsianText: false,
            autoSpaceLatinAndEastAsianText: false,
          },
        },
        heading1: headingStyle(24),
        heading2: headingStyle(18),
        heading3: headingStyle(15),
        heading4: headingStyle(13),
        heading5: headingStyle(12),
        heading6: headingStyle(11),
      },
    },
    sections: [{ children }],
  });
  return Packer.toBuffer(document);
}

/** Without a number to start from, the levels have bullets. */
function toLevels(reference: string, first?: { start: number; level: number }): ListStyle {
  const levels = Array.from({ length: DEEPEST_LEVEL + 1 }, (_, level) => ({
    level,
    start: first?.level === level ? first.start : 1,
    format: first ? ofLevel(numberings, level) : LevelFormat.BULLET,
    text: first ? `%${level + 1}.` : ofLevel(bullets, level),
    alignment: AlignmentType.START,
    style: { paragraph: { indent: { left: INDENT * (level + 1), hanging: INDENT } } },
  }));
  return { reference, levels };
}

function numbersFrom(start: number, level: number, numbering: Numbering): Numbers {
  const { styles } = numbering;
  const reference = `level ${level} from ${start}`;
  if (!styles.has(reference)) styles.set(reference, toLevels(reference, { start, level }));
  numbering.instances += 1;
  return { reference, instance: numbering.instances };
}

function headingStyle(points: number) {
  const spacing = { before: 16 * TWIPS_A_POINT, after: 6 * TWIPS_A_POINT };
  return { run: { size: 2 * points, bold: true, color: '1D1E21' }, paragraph: { spacing, keepNext: true } };
}

function toChildren(
  blocks: readonly RichBlock[],
  numbering: Numbering,
  options: IParagraphOptions = {},
): Child[] {
  return blocks.flatMap((block) => toChild(block, numbering, options));
}

function toChild(block: RichBlock, numbering: Numbering, options: IParagraphOptions): Child[] {
  switch (block.kind) {
    case 'heading':
      return [
        new Paragraph({ ...options, heading: headings[block.level - 1], children: toRuns(block.content) }),
      ];
    case 'paragraph':
      return [new Paragraph({ ...options, children: toRuns(block.content) })];
    case 'code':
      return [toCode(block.text, options)];
    case 'rule':
      return [new Paragraph({ ...options, border: { bottom: { ...grey, space: 1 } } })];
    case 'quote': {
      const border = { left: { ...grey, size: 18, space: 10 } };
      return toChildren(block.blocks, numbering, { ...options, indent: { left: INDENT }, border });
    }
    case 'list':
      return toList(block, numbering, 0);
    case 'table':
      // Without a paragraph between them, two tables would become one.
      return [toTable(block, numbering), new Paragraph({ spacing: { after: 0 } })];
  }
}

function toCode(text: string, options: IParagraphOptions): Paragraph {
  const children = text
    .split('\n')
    .map((line, i) => new TextRun({ text: line, font: 'Courier New', size: 20, break: i > 0 ? 1 : 0 }));
  return new Paragraph({ ...options, children, shading: { fill: 'F3F3F4' }, alignment: AlignmentType.START });
}

/**
 * `outer`: the numbers of the list around it. With the same ones, items can be moved from level to level in word
 * processors.
 */
function toList(
  { style, start, items }: Extract<RichBlock, { kind: 'list' }>,
  numbering: Numbering,
  depth: number,
  outer?: Numbers,
): Child[] {
  const level = Math.min(depth, DEEPEST_LEVEL);
  const isPart = outer && start === 1 && level === depth;
  const numbers = style === 'numbers' ? (isPart ? outer : numbersFrom(start, level, numbering)) : undefined;
  const own: IParagraphOptions = numbers
    ? { numbering: { ...numbers, level } }
    : style === 'bullets'
      ? { numbering: { reference: 'bullets', level } }
      : { indent: { left: INDENT * (level + 1), hanging: INDENT } };
  return items.flatMap((item) => toItem(item, own, numbering, level, numbers));
}

/** Only the first paragraph of an item has a bullet or number. The other blocks are indented below it. */
function toItem(
  { isDone, blocks }: ListItem,
  own: IParagraphOptions,
  numbering: Numbering,
  level: number,
  numbers?: Numbers,
): Child[] {
  const sign = isDone === undefined ? [] : [new TextRun({ text: `${isDone ? '☑' : '☐'}\t` })];
  const [first, ...others] = blocks;
  const hasText = first?.kind === 'paragraph';
  const line = new Paragraph({
    ...own,
    spacing: { after: 4 * TWIPS_A_POINT },
    children: [...sign, ...(hasText ? toRuns(first.content) : [])],
  });
  // A second list in the same item would continue the numbers of the first.
  const firstList = blocks.find((block) => block.kind === 'list' && block.style === 'numbers');
  const rest = (hasText ? others : blocks).flatMap((block) =>
    block.kind === 'list'
      ? toList(block, numbering, level + 1, block === firstList ? numbers : undefined)
      : toChildren([block], numbering, { indent: { left: INDENT * (level + 1) } }),
  );
  return [line, ...rest];
}

function toTable(
  { rows, widths, hasHeader }: Extract<RichBlock, { kind: 'table' }>,
  numbering: Numbering,
): Table {
  const toCell = (cell: Cell) => {
    const alignment = cell.align && AlignmentType[cell.align.toUpperCase() as 'LEFT' | 'CENTER' | 'RIGHT'];
    const children = toChildren(cell.blocks, numbering, { alignment, spacing: { after: 0 } });
    return new TableCell({
      // Word processors report a damaged file if a cell doesn't end with a paragraph.
      children: children.at(-1) instanceof Paragraph ? children : [...children, new Paragraph('')],
      columnSpan: cell.columns,
      rowSpan: cell.rows,
      shading: cell.background ? { fill: cell.background } : undefined,
      margins: { top: 60, bottom: 60, left: 100, right: 100 },
      borders: Object.fromEntries(
        sides.map((side) => [side, cell.strongSides.includes(side) ? strong : grey]),
      ),
    });
  };
  return new Table({
    width: { size: TEXT_WIDTH, type: WidthType.DXA },
    columnWidths: widths.map((width) => Math.round(width * TEXT_WIDTH)),
    rows: rows.map(
      (cells, i) =>
        new TableRow({ children: cells.map(toCell), tableHeader: hasHeader && i === 0, cantSplit: true }),
    ),
  });
}

function toRuns(content: readonly Inline[]): ParagraphChild[] {
  return content.map((inline) => {
    if (inline.kind === 'break') return new TextRun({ break: 1 });
    if (inline.kind === 'picture') {
      const size = pictureSize(inline, PICTURE_WIDTH);
      if (!inline.bytes || !size) return new TextRun(`[${inline.name || inline.source}]`);
      return new ImageRun({ type: size.type, data: inline.bytes, transformation: size });
    }
    const { text, isBold, isItalic, isStruck, isCode, link } = inline;
    const looks = {
      text,
      bold: isBold,
      italics: isItalic,
      strike: isStruck,
      ...(isCode && { font: 'Courier New', shading: { fill: 'F3F3F4' } }),
    };
    if (!link) return new TextRun(looks);
    return new ExternalHyperlink({
      link,
      children: [new TextRun({ ...looks, color: '2F5FD0', underline: {} })],
    });
  });
}
