import {
  type FocusEvent,
  type KeyboardEvent,
  type RefObject,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { FileTreeItem } from './flatten.ts';
import { findTyped, moveInTree } from './move-in-tree.ts';
import type { TreeRowsHandle } from './tree-rows.tsx';

/** How long a further character still belongs to the name that is being typed. */
const TYPING_PAUSE_MS = 800;

interface TreeKeysOptions {
  rowsRef: RefObject<TreeRowsHandle | null>;
  items: readonly FileTreeItem[];
  expandedPaths: ReadonlySet<string>;
  onToggle(path: string): void;
}

/** Leads the keyboard focus through a tree. One line at a time can be reached with the tabulator. */
export function useTreeKeys({ rowsRef, items, expandedPaths, onToggle }: TreeKeysOptions) {
  const [current, setCurrent] = useState({ path: '', index: 0 });
  const currentIndex = useMemo(() => findCurrent(items, current), [items, current]);
  const isFocusDue = useRef(false);
  const typing = useRef({ text: '', at: 0 });

  const select = (index: number) => setCurrent({ path: items[index]?.node.path ?? '', index });

  useLayoutEffect(() => {
    if (!isFocusDue.current) return;
    isFocusDue.current = false;
    rowsRef.current?.focusRow(currentIndex);
  });

  const goTo = (index: number) => {
    isFocusDue.current = true;
    rowsRef.current?.scrollTo(index, 'nearest');
    select(index);
  };

  const findByName = (character: string) => {
    const { text, at } = typing.current;
    const now = performance.now();
    const typed = now - at < TYPING_PAUSE_MS && text !== character ? text + character : character;
    typing.current = { text: typed, at: now };
    goTo(findTyped(typed, items, currentIndex));
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey || !(event.target instanceof HTMLElement)) return;
    const { key } = event;
    const pageLength = rowsRef.current?.pageLength() ?? 1;
    const move = moveInTree(key, { items, index: currentIndex, expandedPaths, pageLength });
    const isTyped = key.length === 1 && key !== ' ';
    if (move === 'toggle') onToggle(items[currentIndex]?.node.path ?? '');
    else if (move !== undefined) goTo(move);
    else if (key === 'Enter' || key === ' ') event.target.click();
    else if (isTyped) findByName(key);
    else return;
    event.preventDefault();
  };

  /** A line that was pressed, or reached in another way, is the one from which the keys go on. */
  const onFocus = ({ target }: FocusEvent) => {
    const line = target.closest<HTMLElement>('[data-index]');
    if (line) select(Number(line.dataset.index));
  };

  return { currentIndex, onKeyDown, onFocus };
}

/** Lines come and go around it; when it goes itself, the one in its place takes over. */
function findCurrent(
  items: readonly FileTreeItem[],
  { path, index }: { path: string; index: number },
): number {
  const isUntouched = path === '';
  if (isUntouched || items[index]?.node.path === path) return index;
  const found = items.findIndex(({ node }) => node.path === path);
  return found === -1 ? Math.max(0, Math.min(index, items.length - 1)) : found;
}
