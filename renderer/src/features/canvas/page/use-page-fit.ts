import { type RefObject, useLayoutEffect, useState } from 'react';

/** The width of the text with the smallest margins: 170 mm and twice 24 px. */
const LEAST_WIDTH = (170 / 25.4) * 96 + 48;
const SMALLEST = 0.7;

interface PageFit {
  scale: number;
  leastWidth: number;
  isMeasured: boolean;
}

/**
 * The scale at which the page fits into a narrow pane without changing its line breaks, and the least width that it has
 * at this scale: in the narrowest panes lines break anew rather than end out of view.
 */
export function usePageFit(containerRef: RefObject<HTMLElement | null>): PageFit {
  const [measured, setWidth] = useState<number | null>(null);
  useLayoutEffect(() => {
    const container = containerRef.current;
    if (!container) return;
    const measure = () => setWidth(Math.min(container.clientWidth, LEAST_WIDTH));
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(container);
    return () => sizes.disconnect();
  }, [containerRef]);
  const width = measured ?? LEAST_WIDTH;
  const scale = Math.max(width / LEAST_WIDTH, SMALLEST);
  return { scale, leastWidth: width / scale, isMeasured: measured !== null };
}
