/*
 * Draws the results of a file name search as a virtualized listbox, with a way back when the
 * search is inside a folder. The search object passed in owns the results, the highlighted index
 * and the handlers; this component keeps no state of its own beyond the scroller. Keyboard focus
 * stays in the caller's field, which can refer to the rows by the ids that the search object gives
 * out.
 */
import { observeElementRect, useVirtualizer } from '@tanstack/react-virtual';
import { useAtomValue } from 'jotai';
import { ChevronLeft } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { projectNameAtom } from '#renderer/features/project/project.ts';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import { useFileState } from '../file/file-state.ts';
import styles from './file-name-search-list.module.css';
import { FoundFile } from './found-file.tsx';
import type { FileNameSearch } from './use-file-name-search.ts';

/**
 * In pixels. Rows are placed by this figure and not measured here, so 25 results make a list 1000
 * pixels high; a row styled to another height would overlap its neighbour or leave a gap.
 */
const ROW_HEIGHT = 40;
/** The list is as high as its rows, so they can't wait for it to have a height. */
const MIN_SHOWN_HEIGHT = 10 * ROW_HEIGHT;

/** What a search for files finds, or what is in the folder that it went into. */
export function FileNameSearchList({ search, height }: { search: FileNameSearch; height?: number }) {
  const { t } = useTranslation('file');
  const { found, folder, text, index } = search;
  const fileStateOf = useFileState();
  const projectName = useAtomValue(projectNameAtom) ?? '';
  const scrollRef = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: found?.length ?? 0,
    getScrollElement: () => scrollRef.current,
    estimateSize: () => ROW_HEIGHT,
    // A scroller measured at 0 is reported as 400 pixels, enough for ten rows to be drawn; one
    // measured at 600 is reported as it is.
    observeElementRect: (instance, tell) =>
      observeElementRect(instance, ({ width, height }) =>
        tell({ width, height: Math.max(height, MIN_SHOWN_HEIGHT) }),
      ),
  });

  useEffect(() => {
    // The index may lie outside a list that has just become shorter, and there is nothing to
    // scroll to while found is null.
    if (found && index < found.length) virtualizer.scrollToIndex(index);
  }, [found, index, virtualizer]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only to leave the keyboard with the field.
    <div
      className={styles.results}
      style={{ maxHeight: height }}
      onMouseDown={(event) => event.preventDefault()}
    >
      {folder !== undefined && (
        <button type="button" className={styles.back} onClick={search.onDrillDownBack}>
          <ChevronLeft size={16} aria-hidden="true" />
          <span>{baseName(folder)}</span>
        </button>
      )}
      <div ref={scrollRef} className={styles.scroller}>
        <div
          id={search.listId}
          role="listbox"
          aria-label={t('search')}
          style={{ height: virtualizer.getTotalSize() }}
        >
          {virtualizer.getVirtualItems().map(({ index: option, start }) => {
            // Just the rows near the view are in the DOM, so each states its place and the full
            // count for assistive technology: option 0 of 25 is announced as 1 of 25.
            const node = found?.[option];
            return (
              node && (
                <FoundFile
                  key={node.path}
                  node={node}
                  state={fileStateOf(node.path)}
                  isOffered={search.isOffered(node)}
                  text={text.trim()}
                  projectName={projectName}
                  id={search.optionId(option)}
                  aria-selected={option === index}
                  aria-posinset={option + 1}
                  aria-setsize={found.length}
                  style={{ transform: `translateY(${start}px)` }}
                  onSelect={() => search.onSelect(node)}
                  onDrillDown={() => search.onDrillDown(node.path)}
                />
              )
            );
          })}
        </div>
      </div>
      {found?.length === 0 &&
        (search.isSearching ? <Pending /> : <p className={styles.hint}>{t('noSearchResults')}</p>)}
      {folder === undefined && text.trim() === '' && (
        <p className={styles.hint}>{t('searchResultsPlaceholder')}</p>
      )}
    </div>
  );
}
