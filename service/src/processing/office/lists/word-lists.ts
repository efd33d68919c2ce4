import { Parser } from 'htmlparser2';
import { BULLET } from '../../markup-blocks.ts';
import { type Level, type List, type NumberFormat, nextMark, numberFormats } from './numbering.ts';

const LEVELS = new Set([0, 1, 2, 3, 4, 5, 6, 7, 8]);
const formats: Readonly<Record<string, NumberFormat | 'bullet'>> = {
  bullet: 'bullet',
  decimal: numberFormats.digits,
  lowerLetter: numberFormats.smallLetters,
  upperLetter: numberFormats.capitalLetters,
  lowerRoman: numberFormats.smallRoman,
  upperRoman: numberFormats.capitalRoman,
  ganada: numberFormats.syllables,
  decimalEnclosedCircle: numberFormats.circledDigits,
};

/**
 * Word documents keep the bullets and numbers of their lists apart from the text. Tells them from the elements of the
 * paragraphs, which have to come in their order; kinds of numbers that it doesn't know it leaves out.
 */
export function wordLists(numberingXml: string) {
  const lists = readLists(numberingXml);
  let depth = 0;
  return (name: string, { 'w:val': value = '' }: Record<string, string>): string | undefined => {
    if (name === 'pStyle') return /^list ?bullet/i.test(value) ? BULLET : undefined;
    if (name === 'ilvl') depth = Number(value);
    if (name !== 'numId') return undefined;
    const list = lists.get(value);
    const mark = list?.levels[depth] && nextMark(list, depth);
    depth = 0;
    return mark;
  };
}

/** By the numbers that paragraphs name. */
function readLists(numberingXml: string): ReadonlyMap<string, List> {
  const kinds = new Map<string, List>();
  const lists = new Map<string, List>();
  let levels: Level[] | undefined;
  let level: Level | undefined;
  let id = '';
  const parser = new Parser(
    {
      onopentag(name, { 'w:val': value = '', ...attributes }) {
        if (name === 'w:abstractNum') {
          levels = [];
          kinds.set(attributes['w:abstractNumId'] ?? '', { levels, counts: [] });
        } else if (name === 'w:lvl') {
          level = { format: undefined, text: '', start: 1 };
          const depth = Number(attributes['w:ilvl']);
          if (levels && LEVELS.has(depth)) levels[depth] = level;
        } else if (name === 'w:num') {
          levels = undefined;
          id = attributes['w:numId'] ?? '';
        } else if (name === 'w:abstractNumId') {
          const own = kinds.get(value);
          if (own) lists.set(id, own);
        } else if (level && name === 'w:numFmt') level.format = formats[value];
        else if (level && name === 'w:lvlText') level.text = value;
        else if (level && name === 'w:start') level.start = Number(value);
      },
    },
    { xmlMode: true },
  );
  parser.end(numberingXml);
  return lists;
}
