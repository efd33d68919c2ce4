/*
 * Works out the bullets and numbers of list paragraphs in Word documents. The lists are read once,
 * and the function that is returned is then told of one element after another. Between calls it
 * keeps the level that was named last and the counts of each list. A paragraph's level has to come
 * before its list's number, because the latter gives the mark and raises the count.
 */
import { Parser } from 'htmlparser2';
import { BULLET } from '../markup-blocks.ts';

interface Level {
  format: string;
  /** "%1.%2" stands for the numbers of the first two levels. */
  text: string;
  start: number;
}

interface List {
  levels: Level[];
  /**
   * The number given last on each level; levels that have not been counted yet are missing.
   */
  counts: number[];
}

/**
 * Any other depth, or one that is no number, is not stored.
 */
const LEVELS = new Set([0, 1, 2, 3, 4, 5, 6, 7, 8]);
const LETTERS = 'abcdefghijklmnopqrstuvwxyz';
const formats: Readonly<Record<string, (count: number) => string | undefined>> = {
  decimal: String,
  // From 27 on there is no letter, and the mark is left out.
  lowerLetter: (count) => LETTERS[count - 1],
  upperLetter: (count) => LETTERS[count - 1]?.toUpperCase(),
};

/**
 * Word documents keep the bullets and numbers of their lists apart from the text. Tells them from the elements of the
 * paragraphs, which have to come in their order; kinds of numbers that it doesn't know it leaves out.
 */
export function listMarks(numberingXml: string) {
  const lists = readLists(numberingXml);
  let depth = 0;
  return (name: string, { 'w:val': value = '' }: Record<string, string>): string | undefined => {
    // A style such as "ListBullet2" gives a bullet even where the paragraph names no list.
    if (name === 'pStyle') return /^list ?bullet/i.test(value) ? BULLET : undefined;
    if (name === 'ilvl') depth = Number(value);
    if (name !== 'numId') return undefined;
    const list = lists.get(value);
    const level = list?.levels[depth];
    const mark = list && level && (level.format === 'bullet' ? BULLET : nextNumber(list, depth));
    // The next paragraph may name no level, and then stands on the first.
    depth = 0;
    return mark;
  };
}

function nextNumber({ levels, counts }: List, depth: number): string | undefined {
  const startOf = (level: number) => levels[level]?.start ?? 1;
  // The first item gets the start itself: with a start of 3 it is 3 - 1 + 1, and the next is 4.
  counts[depth] = (counts[depth] ?? startOf(depth) - 1) + 1;
  // Deeper counts are dropped, so that they begin anew: [1, 2] becomes [2] at the next item of the
  // first level.
  counts.length = depth + 1;
  let isKnown = true;
  const text = levels[depth]?.text.replace(/%(\d)/g, (_, place) => {
    // "%2" means the level at index 1. If that has no count yet, its start is shown.
    const level = Number(place) - 1;
    const number = formats[levels[level]?.format ?? '']?.(counts[level] ?? startOf(level));
    isKnown &&= number !== undefined;
    return number ?? '';
  });
  // One unknown number drops the whole mark, as a mark with a gap would mislead.
  return isKnown ? text : undefined;
}

/** By the numbers that paragraphs name. */
function readLists(numberingXml: string): ReadonlyMap<string, List> {
  const kinds = new Map<string, List>();
  const lists = new Map<string, List>();
  let kind: List | undefined;
  let level: Level | undefined;
  let id = '';
  const parser = new Parser(
    {
      onopentag(name, { 'w:val': value = '', ...attributes }) {
        if (name === 'w:abstractNum') {
          kind = { levels: [], counts: [] };
          kinds.set(attributes['w:abstractNumId'] ?? '', kind);
        } else if (name === 'w:lvl') {
          level = { format: '', text: '', start: 1 };
          const depth = Number(attributes['w:ilvl']);
          if (kind && LEVELS.has(depth)) kind.levels[depth] = level;
        } else if (name === 'w:num') {
          // Levels that come from here on no longer go into the kind that was read last.
          kind = undefined;
          id = attributes['w:numId'] ?? '';
        } else if (name === 'w:abstractNumId') {
          // Lists of the same kind share one object, and so also its counts: the second goes on
          // where the first stopped. Kinds have to come before the lists that name them.
          const own = kinds.get(value);
          if (own) lists.set(id, own);
        } else if (level && name === 'w:numFmt') level.format = value;
        else if (level && name === 'w:lvlText') level.text = value;
        else if (level && name === 'w:start') level.start = Number(value);
      },
    },
    { xmlMode: true },
  );
  parser.end(numberingXml);
  return lists;
}
