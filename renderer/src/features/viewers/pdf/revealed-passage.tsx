import { useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import type { Region } from '#shared/service-api/conversations.ts';
import { topOf } from '../passage/passage-marks.tsx';
import { revealPassage, untilReaderActs } from '../passage/reveal-passage.ts';
import { CitedPassage } from './passage/cited-passage.tsx';
import { rotateRegion } from './passage/rotate-region.ts';
import type { FoundPassage } from './passage/use-cited-passage.ts';
import type { PdfView } from './pdf-view.ts';

/** The space beside a passage that was out of view horizontally. */
const MARGIN = 32;

/** The marks on the page, which come into view with each click on a reference. */
export function RevealedPassage({ view, passage }: { view: PdfView; passage: FoundPassage }) {
  const { rotation } = useSyncExternalStore(view.subscribe, view.getState);
  const { page, citation } = passage;
  const regions = passage.regions.map((region) => rotateRegion(region, rotation));
  const isFirstView = useRef(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a page that is turned stays where it is
  useLayoutEffect(() => {
    view.ensureThere(page);
    showAcross(view.container, page, regions);
    const top = topOf(regions);
    const distance = () => {
      const { top: pageTop, height } = page.getBoundingClientRect();
      return pageTop + top * height - view.container.getBoundingClientRect().top;
    };
    const wasFirstView = isFirstView.current;
    isFirstView.current = false;
    const place = { scroller: view.container, distance, landing: regions.length > 0 ? undefined : 0 };
    let stop = revealPassage(place, wasFirstView);
    // Redrawing the pages for a new size of the pane restores the previous scroll position: reveal the passage again.
    const reading = untilReaderActs(window);
    const stopFollowing = view.onDrawn(() => {
      stop();
      stop = revealPassage(place, true);
    });
    reading.signal.addEventListener('abort', stopFollowing);
    return () => {
      reading.abort();
      stop();
    };
  }, [view, passage]);

  return <CitedPassage page={page} regions={regions} number={citation.number} />;
}

/** Scrolls sideways where the passage, or its page, is out of sight. */
function showAcross(container: HTMLElement, page: HTMLElement, regions: readonly Region[]): void {
  const { left, width } = page.getBoundingClientRect();
  const { left: paneLeft } = container.getBoundingClientRect();
  const [start, end] = regions.length
    ? [Math.min(...regions.map(({ x }) => x)), Math.max(...regions.map((region) => region.x + region.width))]
    : [0, 1];
  const from = left + start * width - paneLeft;
  const to = left + end * width - paneLeft;
  if (from < 0 || to > container.clientWidth) container.scrollLeft += from - MARGIN;
}
