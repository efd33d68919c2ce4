import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** Fills the largest window. */
const FIRST_TURNS = 8;
/** Few enough that nobody notices the frame that they take. */
const STEP = 4;
const LONGEST_WAIT_MS = 300;

/**
 * The first turn to draw. A list opens with its last turns; the older ones come above them bit by bit while there is
 * nothing else to do, and what the reader looks at stays where it is.
 */
export function useBackfill(count: number, containerRef: RefObject<HTMLElement | null>): number {
  const [first, setFirst] = useState(() => Math.max(0, count - FIRST_TURNS));
  const heightRef = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: after each step.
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
