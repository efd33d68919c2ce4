import { type RefObject, useLayoutEffect } from 'react';

/** Leaves the text where it is on the screen when a notice comes or goes above it, as far as it can be scrolled. */
export function useSteadyText(containerRef: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const container = containerRef.current;
    if (!container) return;
    let top = container.getBoundingClientRect().top;
    const sizes = new ResizeObserver(() => {
      const before = top;
      top = container.getBoundingClientRect().top;
      container.scrollTop += top - before;
    });
    sizes.observe(container);
    return () => sizes.disconnect();
  }, [containerRef]);
}
