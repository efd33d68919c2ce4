import { useAtomValue } from 'jotai';
import { type RefObject, useLayoutEffect } from 'react';
import { projectPathAtom } from '#renderer/features/project/project.ts';

/** How far down the readers of documents were last, as a fraction of each document's height. */
const places = new Map<string, number>();

interface Reading {
  /** The document has its height. */
  isReady: boolean;
  /** Its passage decides what comes into view. */
  isCited: boolean;
}

/** Shows a document that comes back, as with its tab, where its reader left it. */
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
      // An empty scroller has moved because its document makes room for the next version.
      if (scrollHeight > clientHeight) places.set(key, scrollTop / scrollHeight);
    };
    scroller.addEventListener('scroll', keep, { passive: true });
    return () => scroller.removeEventListener('scroll', keep);
  }, [scrollerRef, key, isReady]);
}
