import { useAtomValue } from 'jotai';
import { type RefObject, useLayoutEffect } from 'react';
import { projectPathAtom } from '#renderer/features/project/project.ts';

/** The scroll positions of documents, as fractions of their heights. */
const places = new Map<string, number>();

interface Reading {
  /** Whether the document has its final height. */
  isReady: boolean;
  /** Whether a cited passage determines the position instead. */
  isCited: boolean;
}

/** Restores the scroll position of a document when it is shown again. */
export function useReadingPlace(
  scrollerRef: RefObject<Element | null>,
  documentKey: string,
  { isReady, isCited }: Reading,
): void {
  const key = `${useAtomValue(projectPathAtom)}\n${documentKey}`;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a document stays where it is when its mark goes
  useLayoutEffect(() => {
    const scroller = scrollerRef.current;
    if (!scroller || !isReady) return;
    if (!isCited) scroller.scrollTop = (places.get(key) ?? 0) * scroller.scrollHeight;
    const keep = () => {
      const { scrollTop, scrollHeight, clientHeight } = scroller;
      // An empty scroller has only moved because its document is being replaced.
      if (scrollHeight > clientHeight) places.set(key, scrollTop / scrollHeight);
    };
    scroller.addEventListener('scroll', keep, { passive: true });
    return () => scroller.removeEventListener('scroll', keep);
  }, [scrollerRef, key, isReady]);
}
