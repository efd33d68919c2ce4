import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import { type ComponentProps, type ReactNode, type Ref, useImperativeHandle, useRef } from 'react';
import { prefersStillness } from '#renderer/shared/theme/prefers-stillness.ts';
import type { FileTreeItem } from './flatten.ts';
import styles from './rows.module.css';

/** As `--row`. */
export const ROW_HEIGHT = 24;

/** A little more than the window shows. */
const OVERSCAN = 8;

export interface TreeRowsHandle {
  /** "nearest" moves no more than it takes; "smart" puts what is not on view into the middle. */
  scrollTo(index: number, align: 'start' | 'nearest' | 'smart'): void;
  /** How many lines fit in. */
  pageLength(): number;
  focusRow(index: number): void;
}

interface TreeRowsProps extends Omit<ComponentProps<'div'>, 'role' | 'children' | 'ref'> {
  ref?: Ref<TreeRowsHandle>;
  items: readonly FileTreeItem[];
  /** It stays in the page when it is scrolled away, since the focus may be on it. */
  heldIndex?: number;
  children(item: FileTreeItem, index: number): ReactNode;
}

/** The lines of a tree, of which only those on view are in the page. */
export function TreeRows({ ref, items, heldIndex, children, className = '', ...rest }: TreeRowsProps) {
  const scrollRef = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: () => scrollRef.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: OVERSCAN,
    rangeExtractor: (range) => {
      const indexes = defaultRangeExtractor(range);
      const isMissing = heldIndex !== undefined && heldIndex < range.count && !indexes.includes(heldIndex);
      return isMissing ? [...indexes, heldIndex].sort((a, b) => a - b) : indexes;
    },
  });

  useImperativeHandle(ref, () => ({
    scrollTo(index, align) {
      const element = scrollRef.current;
      if (!element) return;
      const { scrollTop, clientHeight } = element;
      const top = index * ROW_HEIGHT;
      const isOnView = top >= scrollTop && top + ROW_HEIGHT <= scrollTop + clientHeight;
      if (align !== 'start' && isOnView) return;
      const nearest = top < scrollTop ? top : top + ROW_HEIGHT - clientHeight;
      const target = { start: top, nearest, smart: top - (clientHeight - ROW_HEIGHT) / 2 }[align];
      // Far away there is nothing to see on the way.
      const isNear = align !== 'nearest' && Math.abs(target - scrollTop) <= clientHeight;
      element.scrollTo({ top: target, behavior: isNear && !prefersStillness() ? 'smooth' : 'instant' });
    },
    pageLength: () => Math.max(1, Math.floor((scrollRef.current?.clientHeight ?? 0) / ROW_HEIGHT)),
    focusRow(index) {
      const row = scrollRef.current?.querySelector<HTMLElement>(`[data-index="${index}"] [role="treeitem"]`);
      row?.focus({ preventScroll: true });
    },
  }));

  return (
    <div ref={scrollRef} {...rest} role="tree" className={`${styles.tree} ${className}`}>
      <div className={styles.lines} style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => {
          const item = items[index];
          return (
            item && (
              <div
                key={item.node.path}
                data-index={index}
                className={styles.line}
                style={{ transform: `translateY(${start}px)` }}
              >
                {children(item, index)}
              </div>
            )
          );
        })}
      </div>
    </div>
  );
}
