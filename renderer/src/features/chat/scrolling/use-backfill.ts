import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** Enough turns to fill a large window. */
const FIRST_TURNS = 8;
/** Few enough to be drawn without a noticeable delay. */
const STEP = 4;
const LONGEST_WAIT_MS = 300;

/**
 * Returns the index of the first turn to draw. Only the last turns are drawn at first, and earlier ones are added while
 * the page is idle. The scroll position is adjusted, so that the visible content doesn't move.
 */
export function useBackfill(count: number, containerRef: RefObject<HTMLElement | null>): number {
  const [first, setFirst] = useState(() => Math.max(0, count - FIRST_TURNS));
  const heightRef = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs after each step.
  useLayoutEffect(() => {
    const container = containerRef.current;
    if (!container) return;
    if (heightRef.current > 0) container.scrollTop += container.scrollHeight - heightRef.current;
    heightRef.current = 0;
    if (first === 0) return;
    const request = requestIdleCallback(
      () => {
        heightRef.current = container.scrollHeight;
        setFirst(Math.max(0, first - STEP));
      },
      { timeout: LONGEST_WAIT_MS },
    );
    return () => cancelIdleCallback(request);
  }, [first]);

  return first;
}
