import { type DependencyList, type RefObject, useLayoutEffect, useRef } from 'react';
import { revealPassage } from '../passage/reveal-passage.ts';

const PASSAGE = '[data-passage], [data-citation-source-highlight]:not(:has([data-passage]))';

/**
 * Brings the first mark of a text into view, again whenever one of `reasons` changes, and makes it the anchor of the
 * bookmark.
 */
export function useRevealedPassage(
  scrollerRef: RefObject<HTMLElement | null>,
  isReady: boolean,
  reasons: DependencyList,
): void {
  const isFirstView = useRef(true);
  useLayoutEffect(() => {
    const scroller = scrollerRef.current;
    if (!isReady || !scroller) return;
    const passage = scroller.querySelector<HTMLElement>(PASSAGE);
    const wasFirstView = isFirstView.current;
    isFirstView.current = false;
    if (!passage) return;
    passage.style.setProperty('anchor-name', '--passage');
    const distance = () => passage.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    const stop = revealPassage({ scroller, distance }, wasFirstView);
    return () => {
      stop();
      passage.style.removeProperty('anchor-name');
    };
  }, [scrollerRef, isReady, ...reasons]);
}
