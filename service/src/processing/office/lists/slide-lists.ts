/*
 * Gives the bullet or number before paragraphs on slides. slideLists follows the relations from a
 * slide to its layout and on to the master, and returns for the slide a function that has to be
 * given the opening tags, named without prefix, in document order. That function keeps state
 * between calls and answers at the first run of a paragraph, where the paragraph's own mark comes
 * before the shape's, then the layout's, then the master's.
 */
import { Parser } from 'htmlparser2';
import { type Archive, textIn } from '../../archive.ts';
import { BULLET, type Dialect } from '../../markup-blocks.ts';
import { type NumberFormat, numberFormats } from './numbering.ts';

type Attributes = Record<string, string>;
/** What the paragraphs of a level begin with. */
type Mark = { kind: 'none' | 'bullet' } | { kind: 'number'; type: string; start: number };
/** By their levels. */
type Marks = (Mark | undefined)[];

/** What a layout or a master says of the texts on its slides. */
interface TextStyles {
  placeholders: Map<string, Marks>;
  body: Marks;
}

const numberTypes: readonly (readonly [RegExp, NumberFormat])[] = [
  [/^arabic/, numberFormats.digits],
  [/^alphaLc/, numberFormats.smallLetters],
  [/^alphaUc/, numberFormats.capitalLetters],
  [/^romanLc/, numberFormats.smallRoman],
  [/^romanUc/, numberFormats.capitalRoman],
  [/^circleNum/, numberFormats.circledDigits],
];

/** Tells the marks of the lists on a slide: its paragraphs name them, or else its layout or the layout's master. */
export function slideLists(archive: Archive): (slide: string) => Dialect['markOf'] {
  // Slides can share a layout and a master, so a part is parsed once and its styles are kept by
  // its path.
  const known = new Map<string, TextStyles>();
  const stylesOf = (part: string) => {
    const styles = known.get(part) ?? readTextStyles(textIn(archive, part));
    known.set(part, styles);
    return styles;
  };
  return (slide) => {
    const layout = findPart(archive, slide, 'slideLayouts');
    const master = layout && findPart(archive, layout, 'slideMasters');
    const placeholders = layout ? stylesOf(layout).placeholders : undefined;
    // A mark of kind none is a value too, so a layout's buNone ends the search here and the
    // master's bullet is not used.
    return marksOf(
      (index, depth) =>
        placeholders?.get(index)?.[depth] ?? (master ? stylesOf(master).body[depth] : undefined),
    );
  };
}

function marksOf(inherited: (placeholder: string, depth: number) => Mark | undefined) {
  let placeholder: string | undefined;
  let shapeMarks: Marks = [];
  // The level of the shape's list style that is being read. Undefined inside a paragraph, where a
  // mark is the paragraph's own.
  let styledDepth: number | undefined;
  let depth = 0;
  let own: Mark | undefined;
  let isMarked = true;
  let counts: ({ type: string; count: number } | undefined)[] = [];

  return (name: string, attributes: Attributes): string | undefined => {
    const mark = markIn(name, attributes);
    if (name === 'sp') {
      placeholder = undefined;
      shapeMarks = [];
      counts = [];
    } else if (name === 'ph') placeholder = isTitle(attributes) ? undefined : (attributes.idx ?? '');
    else if (name === 'p') {
      styledDepth = undefined;
      depth = 0;
      own = undefined;
      isMarked = false;
    } else if (name === 'pPr') depth = Number(attributes.lvl ?? 0);
    else if (mark && styledDepth !== undefined) shapeMarks[styledDepth] = mark;
    else if (mark) own = mark;
    else if (!isMarked && (name === 'r' || name === 'fld')) {
      // Only a run or a field brings out the mark, so an empty paragraph uses up no number, and
      // later runs of the same paragraph get none.
      isMarked = true;
      const found = own ?? shapeMarks[depth];
      return write(found ?? (placeholder === undefined ? undefined : inherited(placeholder, depth)));
    } else styledDepth = depthOf(name) ?? styledDepth;
    return undefined;
  };

  function write(mark: Mark | undefined): string | undefined {
    const before = counts[depth];
    // Drops this level and the deeper ones: a bullet or plain paragraph ends the numbering of its
    // level, while the levels above keep theirs. After 1., 2. and a deeper a), the next item of
    // the first level is 3.
    counts = counts.slice(0, depth);
    if (mark?.kind !== 'number') return mark?.kind === 'bullet' ? BULLET : undefined;
    const { type, start } = mark;
    // The start counts only for the first item of a sequence: with startAt 3 on three paragraphs,
    // the numbers are 3, 4 and 5. Another type begins anew.
    const count = before?.type === type ? before.count + 1 : start;
    counts[depth] = { type, count };
    const number = numberTypes.find(([names]) => names.test(type))?.[1](count);
    if (!number) return undefined;
    if (type.endsWith('ParenBoth')) return `(${number})`;
    return `${number}${type.endsWith('ParenR') ? ')' : type.endsWith('Period') ? '.' : ''}`;
  }
}

function readTextStyles(source: string): TextStyles {
  const styles: TextStyles = { placeholders: new Map(), body: [] };
  let marks: Marks = [];
  let depth: number | undefined;
  const parser = new Parser(
    {
      onopentag(fullName, attributes) {
        const name = fullName.slice(fullName.indexOf(':') + 1);
        // A new shape or style begins a new set of levels. A shape's set goes into placeholders at
        // its ph tag, before its levels are known, and is filled afterwards through the same
        // array.
        if (name === 'sp' || name.endsWith('Style')) {
          // The styles of a shape's levels are its own.
          if (name !== 'lstStyle') marks = name === 'bodyStyle' ? styles.body : [];
        } else if (name === 'ph') styles.placeholders.set(attributes.idx ?? '', marks);
        else if (name === 'p') depth = undefined;
        depth = depthOf(name) ?? depth;
        const mark = markIn(name, attributes);
        if (mark && depth !== undefined) marks[depth] = mark;
      },
    },
    { xmlMode: true },
  );
  parser.end(source);
  return styles;
}

function depthOf(name: string): number | undefined {
  const [, level] = /^lvl([1-9])pPr$/.exec(name) ?? [];
  return level ? Number(level) - 1 : undefined;
}

function markIn(name: string, { type = '', startAt = '1' }: Attributes): Mark | undefined {
  if (name === 'buNone') return { kind: 'none' };
  if (name === 'buChar' || name === 'buBlip') return { kind: 'bullet' };
  return name === 'buAutoNum' ? { kind: 'number', type, start: Number(startAt) } : undefined;
}

/** And what else stands beside the text of a slide. */
function isTitle({ type = '' }: Attributes): boolean {
  return /^(title|ctrTitle|dt|ftr|hdr|sldNum)$/.test(type);
}

/** The part in that folder that another one refers to. */
function findPart(archive: Archive, from: string, folder: string): string | undefined {
  // For ppt/slides/slide1.xml this is ppt/slides/_rels/slide1.xml.rels.
  const relations = from.replace(/[^/]+$/, '_rels/$&.rels');
  if (!(relations in archive)) return undefined;
  // Without a match the name is undefined, so the path built from it is not in the archive and the
  // answer is undefined as well.
  const [, name] =
    new RegExp(`Target="[^"]*${folder}/([^"/]+\\.xml)"`).exec(textIn(archive, relations)) ?? [];
  const part = `ppt/${folder}/${name}`;
  return part in archive ? part : undefined;
}
