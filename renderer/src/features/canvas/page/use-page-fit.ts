import { type RefObject, useLayoutEffect, useState } from 'react';

/** The width of the text with the smallest margins: 170 mm and twice 24 px. */
const LEAST_WIDTH = (170 / 25.4) * 96 + 48;
const SMALLEST = 0.7;

/** The scale at which the page fits into a narrow pane without changing its line breaks. */
export function usePageFit(containerRef: RefObject<HTMLElement | null>): number {
  const [fit, setFit] = useState(1);
  useLayoutEffect(() => {
    const container = containerRef.current;
    if (!container) return;
    const measure = () => setFit(Math.min(Math.max(container.clientWidth / LEAST_WIDTH, SMALLEST), 1));
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(container);
    return () => sizes.disconnect();
  }, [containerRef]);
  return fit;
}
