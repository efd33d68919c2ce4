import { type RefObject, useEffect } from 'react';
import { prefersStillness } from '#renderer/shared/theme/prefers-stillness.ts';

/** Brings the active tab into view when it becomes active, and when the strip changes its width. */
export function useActiveTabInView(stripRef: RefObject<HTMLElement | null>, activePanelId?: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another active tab is to be shown, too.
  useEffect(() => {
    const strip = stripRef.current;
    if (!strip) return;
    const show = (behavior: ScrollBehavior) =>
      strip.querySelector('[data-active]')?.scrollIntoView({ behavior, block: 'nearest', inline: 'nearest' });
    show(prefersStillness() ? 'instant' : 'smooth');

    let width = strip.clientWidth;
    const sizes = new ResizeObserver(() => {
      if (strip.clientWidth === width) return;
      width = strip.clientWidth;
      show('instant');
    });
    sizes.observe(strip);
    return () => sizes.disconnect();
  }, [stripRef, activePanelId]);
}
