/*
 * Searches the editor's text and keeps the result in two places: React state for the search bar,
 * and the plugin's state for the highlights. Opening, typing, moving and edits to the document all
 * end in the same function, which finds the matches anew, limits the index to them, updates both
 * places and scrolls to the current match. Closing resets both. Only the number of matches is kept
 * here, not their positions, which an edit would shift.
 */
import type { Editor } from '@tiptap/core';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { listenToFindKeys } from '#renderer/features/viewers/find-keys.ts';
import { focusEditor } from '#renderer/shared/keyboard/focus-editor.ts';
import { clampMatchIndex, findCanvasMatches, type MatchRange, setSearchState } from './search-plugin.ts';

const MARGIN_ABOVE = 56;
const MARGIN_BELOW = 80;

interface Options {
  editor: Editor;
  /** Whether keyboard shortcuts apply to this canvas. */
  enabled: boolean;
  scrollContainerRef: RefObject<HTMLElement | null>;
}

const closed = { isOpen: false, query: '', activeIndex: -1, matchCount: 0 };

export type CanvasFind = ReturnType<typeof useCanvasFind>;

/** Searches the canvas. The editor highlights the matches, and keeps its selection. */
export function useCanvasFind({ editor, enabled, scrollContainerRef }: Options) {
  const inputRef = useRef<HTMLInputElement>(null);
  const [state, setState] = useState(closed);
  // Holds the state of the last render, for callbacks that were created in an earlier one.
  const latest = useRef(state);
  latest.current = state;

  const search = (query: string, wantedIndex: number) => {
    const matches = findCanvasMatches(editor.state.doc, query);
    const activeIndex = clampMatchIndex(wantedIndex, matches.length);
    setState({ isOpen: true, query, activeIndex, matchCount: matches.length });
    setSearchState(editor, query, activeIndex);
    const match = matches[activeIndex];
    if (match) scrollMatchIntoView(editor, match, scrollContainerRef.current);
  };

  // Rendering at once lets an input that appears with `isOpen` be in the ref before its text is
  // selected.
  const openFind = () => {
    // The next key already belongs to the search, not to the text.
    flushSync(() => search(latest.current.query, latest.current.activeIndex));
    inputRef.current?.select();
  };

  const closeFind = () => {
    setState(closed);
    setSearchState(editor, '', -1);
    focusEditor(editor);
  };

  const moveMatch = (direction: 'next' | 'previous') => {
    const { query, activeIndex } = latest.current;
    const count = findCanvasMatches(editor.state.doc, query).length;
    const step = direction === 'next' ? 1 : -1;
    // Adding the count keeps the remainder from being negative: with 5 matches, going back from 0
    // gives (0 - 1 + 5) % 5 = 4. Without matches, the remainder would be NaN.
    search(query, count === 0 ? -1 : (activeIndex + step + count) % count);
  };

  // The effects below don't run at each render, so they call these functions through the ref to
  // get the latest ones.
  const actions = useRef({ openFind, search });
  actions.current = { openFind, search };

  const { isOpen } = state;
  useEffect(() => {
    if (!isOpen) return;
    const searchAgain = () => actions.current.search(latest.current.query, latest.current.activeIndex);
    editor.on('update', searchAgain);
    return () => {
      editor.off('update', searchAgain);
    };
  }, [editor, isOpen]);

  useEffect(() => {
    const container = scrollContainerRef.current;
    if (enabled && container) return listenToFindKeys(container, () => actions.current.openFind());
  }, [enabled, scrollContainerRef]);

  return {
    ...state,
    inputRef,
    openFind,
    closeFind,
    moveMatch,
    updateQuery: (query: string) => search(query, 0),
  };
}

function scrollMatchIntoView(editor: Editor, match: MatchRange, container: HTMLElement | null): void {
  // By the next frame the editor may have ended or its text may be shorter, so both are checked
  // again before measuring.
  requestAnimationFrame(() => {
    if (!container || editor.isDestroyed || match.to > editor.state.doc.content.size) return;
    const { top, bottom } = editor.view.coordsAtPos(match.from);
    const view = container.getBoundingClientRect();
    // With the container's top at 100 and the match at 120, this is 100 + 56 - 120 = 36: scrolling
    // up by 36 leaves the margin above the match.
    const above = view.top + MARGIN_ABOVE - top;
    const below = bottom - (view.bottom - MARGIN_BELOW);
    if (above > 0) container.scrollTop -= above;
    else if (below > 0) container.scrollTop += below;
  });
}
