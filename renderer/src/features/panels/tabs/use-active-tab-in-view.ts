import { type RefObject, useEffect } from 'react';
import { prefersStillness } from '#renderer/shared/theme/prefers-stillness.ts';

/**
 * Brings the active tab into view when it becomes active, and when it or the strip changes its width: a web page tells
 * its title late.
 */
export function useActiveTabInView(stripRef: RefObject<HTMLElement | null>, activePanelId?: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another active tab is to be shown, too.
  useEffect(() => {
    const strip = stripRef.current;
    if (!strip) return;
    const tab = strip.querySelector<HTMLElement>('[data-active]');
    const show = (behavior: ScrollBehavior) =>
      tab?.scrollIntoView({ behavior, block: 'nearest', inline: 'nearest' });
    show(prefersStillness() ? 'instant' : 'smooth');

    const widths = () => `${strip.clientWidth} ${tab?.offsetWidth}`;
    let shown = widths();
    const sizes = new ResizeObserver(() => {
      if (widths() === shown) return;
      shown = widths();
      show('instant');
    });
    sizes.observe(strip);
    if (tab) sizes.observe(tab);
    return () => sizes.disconnect();
  }, [stripRef, activePanelId]);
}
