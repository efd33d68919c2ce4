import { Parser } from 'htmlparser2';
import { BULLET, type Dialect } from '../../markup-blocks.ts';
import { type Level, type List, nextMark, numberFormats } from './numbering.ts';

/** By their numbers in binary documents. */
export const hangulFormats = [
  ['DIGIT', numberFormats.digits],
  ['CIRCLED_DIGIT', numberFormats.circledDigits],
  ['ROMAN_CAPITAL', numberFormats.capitalRoman],
  ['ROMAN_SMALL', numberFormats.smallRoman],
  ['LATIN_CAPITAL', numberFormats.capitalLetters],
  ['LATIN_SMALL', numberFormats.smallLetters],
  ['CIRCLED_LATIN_CAPITAL', undefined],
  ['CIRCLED_LATIN_SMALL', undefined],
  ['HANGUL_SYLLABLE', numberFormats.syllables],
] as const;
const formats = new Map<string, Level['format']>(hangulFormats);

/** By their numbers in binary documents, too. */
export const headingTypes = ['NONE', 'OUTLINE', 'NUMBER', 'BULLET'] as const;

/** What the paragraphs of a shape begin with. */
export interface ParagraphHead {
  type: (typeof headingTypes)[number];
  /** The numbering; an outline has that of its section. */
  numbering: string;
  depth: number;
}

/** Tells the marks of the paragraphs in a document of the Hangul word processor, which have to come in their order. */
export class HangulMarks {
  readonly #heads: ReadonlyMap<string, ParagraphHead>;
  readonly #lists: ReadonlyMap<string, List>;
  /** The numbering of the section's outline. */
  outline = '1';

  constructor(heads: ReadonlyMap<string, ParagraphHead>, numberings: ReadonlyMap<string, Level[]>) {
    this.#heads = heads;
    this.#lists = new Map(Array.from(numberings, ([id, levels]) => [id, { levels, counts: [] }]));
  }

  markOf(shape: string): string | undefined {
    const head = this.#heads.get(shape);
    if (!head || head.type === 'NONE') return undefined;
    if (head.type === 'BULLET') return BULLET;
    const list = this.#lists.get(head.type === 'OUTLINE' ? this.outline : head.numbering);
    return list && nextMark(list, head.depth);
  }
}

/** Documents write "^1" for the number of the first level. */
export function hangulLevel(format: Level['format'], text: string, start = 1): Level {
  return { format, text: text.replace(/\^(\d)/g, '%$1'), start };
}

export function hangulLists(header: string): Dialect['markOf'] {
  const marks = readHeader(header);
  return (name, { paraPrIDRef = '', outlineShapeIDRef }) => {
    if (name === 'secPr' && outlineShapeIDRef) marks.outline = outlineShapeIDRef;
    return name === 'p' ? marks.markOf(paraPrIDRef) : undefined;
  };
}

/** It goes with the sections of a document. */
function readHeader(header: string): HangulMarks {
  const heads = new Map<string, ParagraphHead>();
  const numberings = new Map<string, Level[]>();
  let shape = '';
  let levels: Level[] = [];
  let level: { attributes: Record<string, string>; text: string } | undefined;
  const parser = new Parser(
    {
      onopentag(name, attributes) {
        if (name === 'hh:paraPr') shape = attributes.id ?? '';
        else if (name === 'hh:heading') {
          const { type, idRef = '', level = '0' } = attributes;
          heads.set(shape, {
            type: headingTypes.find((known) => known === type) ?? 'NONE',
            numbering: idRef,
            depth: Number(level),
          });
        } else if (name === 'hh:numbering') {
          levels = [];
          numberings.set(attributes.id ?? '', levels);
        } else if (name === 'hh:paraHead') level = { attributes, text: '' };
      },
      ontext(text) {
        if (level) level.text += text;
      },
      onclosetag(name) {
        if (name !== 'hh:paraHead' || !level) return;
        const { numFormat = '', start } = level.attributes;
        const depth = Number(level.attributes.level) - 1;
        if (depth >= 0 && depth < 10)
          levels[depth] = hangulLevel(formats.get(numFormat), level.text, Number(start ?? 1));
        level = undefined;
      },
    },
    { xmlMode: true, decodeEntities: true },
  );
  parser.end(header);
  return new HangulMarks(heads, numberings);
}
