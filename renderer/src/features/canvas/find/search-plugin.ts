import { type Editor, Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

export interface MatchRange {
  from: number;
  to: number;
}

interface Search {
  query: string;
  /** The index of the current match; -1 if there is none. */
  activeIndex: number;
}

interface SearchState extends Search {
  matches: readonly MatchRange[];
  decorations: DecorationSet;
}

const searchKey = new PluginKey<SearchState>('canvasSearch');

/** Highlights the matches of a search. The search bar sets the query and the current match. */
export const canvasSearch = Extension.create({
  name: 'canvasSearch',
  addProseMirrorPlugins: () => [
    new Plugin<SearchState>({
      key: searchKey,
      state: {
        init: (_, { doc }) => searchIn(doc, { query: '', activeIndex: -1 }),
        apply(transaction, before) {
          const search: Search | undefined = transaction.getMeta(searchKey);
          return search || transaction.docChanged ? searchIn(transaction.doc, search ?? before) : before;
        },
      },
      props: { decorations: (state) => searchKey.getState(state)?.decorations },
    }),
  ],
});

export function setSearchState(editor: Editor | null, query: string, activeIndex: number): void {
  if (!editor || editor.isDestroyed) return;
  editor.view.dispatch(editor.state.tr.setMeta(searchKey, { query, activeIndex }));
}

function searchIn(doc: Node, { query, activeIndex }: Search): SearchState {
  const matches = findCanvasMatches(doc, query);
  const active = clampMatchIndex(activeIndex, matches.length);
  const decorations = matches.map(({ from, to }, index) =>
    Decoration.inline(from, to, {
      class: index === active ? 'canvas-search-match canvas-search-match-active' : 'canvas-search-match',
    }),
  );
  return { query, activeIndex: active, matches, decorations: DecorationSet.create(doc, decorations) };
}

export function clampMatchIndex(index: number, count: number): number {
  return count === 0 ? -1 : Math.min(Math.max(index, 0), count - 1);
}

/** Finds text within a block, regardless of letter case and of marks such as bold. */
export function findCanvasMatches(doc: Node, query: string): MatchRange[] {
  const wanted = query.toLowerCase();
  if (wanted === '') return [];
  const { text, positionAt } = flatten(doc);
  const matches: MatchRange[] = [];
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + wanted.length)) {
    const from = positionAt(at);
    const last = positionAt(at + wanted.length - 1);
    if (from && last) matches.push({ from: from.start, to: last.end });
  }
  return matches;
}

interface Run {
  /** Where the run begins in the text. */
  at: number;
  /** Where it begins in the document. */
  position: number;
  text: string;
  /** The text has another length in lower case, so positions in it are found character by character. */
  isUneven: boolean;
}

/** The document's text in lower case, with a line break between texts that are not adjacent. */
function flatten(doc: Node) {
  const runs: Run[] = [];
  const parts: string[] = [];
  let length = 0;
  let end = -1;
  doc.descendants((node, position) => {
    if (!node.isText || !node.text) return;
    if (end >= 0 && position !== end) {
      parts.push('\n');
      length += 1;
    }
    const lower = toLowerCase(node.text);
    runs.push({ at: length, position, text: node.text, isUneven: lower.length !== node.text.length });
    parts.push(lower);
    length += lower.length;
    end = position + node.nodeSize;
  });

  function positionAt(at: number): { start: number; end: number } | null {
    const run = runs[lastIndexWhere(runs, (each) => each.at <= at)];
    if (!run) return null;
    const offset = at - run.at;
    if (!run.isUneven) {
      return offset < run.text.length
        ? { start: run.position + offset, end: run.position + offset + 1 }
        : null;
    }
    let lowered = 0;
    let start = run.position;
    for (const character of run.text) {
      lowered += character.toLowerCase().length;
      if (offset < lowered) return { start, end: start + character.length };
      start += character.length;
    }
    return null;
  }

  return { text: parts.join(''), positionAt };
}

/** If lower case changes the length, each character is converted by itself, so that `positionAt` can count them. */
function toLowerCase(text: string): string {
  const lower = text.toLowerCase();
  return lower.length === text.length ? lower : Array.from(text, (each) => each.toLowerCase()).join('');
}

/** A binary search in a list in which the items that meet the condition come first. */
function lastIndexWhere<T>(list: readonly T[], isMet: (item: T) => boolean): number {
  let [low, high] = [0, list.length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (isMet(list[middle] as T)) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}
