/*
 * Finds the bullet or number before paragraphs of OpenDocument lists. The list styles of the given
 * sources are first read into levels; then a walk through the document calls markOf as an element
 * opens and leave as it closes, and the two share a stack of open lists whose height gives the
 * level. The counting itself lies in nextMark, which changes the counts of the innermost list.
 */
import { Parser } from 'htmlparser2';
import type { Dialect } from '../../markup-blocks.ts';
import { type Level, type List, type NumberFormat, nextMark, numberFormats } from './numbering.ts';

const formats: Readonly<Record<string, NumberFormat>> = {
  1: numberFormats.digits,
  a: numberFormats.smallLetters,
  A: numberFormats.capitalLetters,
  i: numberFormats.smallRoman,
  I: numberFormats.capitalRoman,
  '가, 나, 다, ...': numberFormats.syllables,
  '①, ②, ③, ...': numberFormats.circledDigits,
};

interface OpenList {
  style: string;
  list: List;
  /** Whether the current item has its mark: only its first paragraph gets one. */
  isItemMarked: boolean;
}

/** Tells the marks of the lists in OpenDocument files, whose looks stand in styles. */
export function openDocumentLists(styles: readonly string[]): Required<Pick<Dialect, 'markOf' | 'leave'>> {
  const levelsOf = new Map(styles.flatMap((source) => [...readListStyles(source)]));
  // By style name, the list opened last, so that continue-numbering can go on with its counts.
  const latest = new Map<string, List>();
  const open: OpenList[] = [];
  return {
    markOf(name, attributes) {
      const outer = open.at(-1);
      if (name === 'list') {
        const style = attributes['text:style-name'] ?? outer?.style ?? '';
        const isContinued = attributes['text:continue-numbering'] === 'true';
        // A nested list of the same style shares the list object of the outer one, so its marks
        // can show the outer number, as in 1.a). Other lists begin with empty counts unless they
        // continue an earlier one.
        const list = (outer?.style === style ? outer.list : isContinued ? latest.get(style) : undefined) ?? {
          levels: levelsOf.get(style) ?? [],
          counts: [],
        };
        latest.set(style, list);
        // True until a list-item opens, so a paragraph that stands directly in the list takes no
        // number.
        open.push({ style, list, isItemMarked: true });
      } else if (outer && name === 'list-item') outer.isItemMarked = false;
      else if (outer && !outer.isItemMarked && (name === 'p' || name === 'h')) {
        outer.isItemMarked = true;
        return nextMark(outer.list, open.length - 1);
      }
      return undefined;
    },
    leave(name) {
      if (name === 'list') open.pop();
    },
  };
}

function readListStyles(source: string): ReadonlyMap<string, Level[]> {
  const styles = new Map<string, Level[]>();
  let levels: Level[] = [];
  const parser = new Parser(
    {
      onopentag(name, attributes) {
        if (name === 'text:list-style') {
          levels = [];
          styles.set(attributes['style:name'] ?? '', levels);
        }
        if (!name.startsWith('text:list-level-style-')) return;
        const depth = Number(attributes['text:level']) - 1;
        if (depth < 0 || depth > 9) return;
        const isNumber = name.endsWith('number');
        const shown = Number(attributes['text:display-levels'] ?? 1);
        // For the second level with two levels shown, this gives %2 and %1, which are reversed and
        // joined below to %1.%2. The minimum keeps a level from showing more numbers than there
        // are levels down to it.
        const numbers = Array.from({ length: Math.min(shown, depth + 1) }, (_, i) => `%${depth + 1 - i}`);
        const { 'style:num-prefix': before = '', 'style:num-suffix': after = '' } = attributes;
        levels[depth] = {
          format: isNumber ? formats[attributes['style:num-format'] ?? ''] : 'bullet',
          text: `${before}${numbers.reverse().join('.')}${after}`,
          start: Number(attributes['text:start-value'] ?? 1),
        };
      },
    },
    { xmlMode: true },
  );
  parser.end(source);
  return styles;
}
