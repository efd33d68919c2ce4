/** How often to correct the position: parts of a document get their real height only when they come into view. */
const MAX_CORRECTIONS = 20;

interface Place {
  scroller: Element;
  /** From the upper edge of what the scroller shows to the passage. */
  distance(): number;
  /** How far down in the pane it is to land, as a fraction of the pane's height. */
  landing?: number;
}

/**
 * Brings a passage to a third of its pane's height: one on the same or the next page by scrolling, so that the reader
 * sees the way, any other at once. Scrolling by the user stops it, and so does the returned function.
 */
export function revealPassage(
  { scroller, distance, landing = 1 / 3 }: Place,
  isFirstView: boolean,
): () => void {
  const view = scroller.ownerDocument.defaultView;
  if (!view) return () => {};
  const stop = untilReaderActs(view);
  const remaining = () => distance() - scroller.clientHeight * landing;

  const isNear = Math.abs(remaining()) < 1.5 * scroller.clientHeight;
  if (isNear && !isFirstView) glide(scroller, remaining(), stop.signal).then(() => correct(MAX_CORRECTIONS));
  else correct(MAX_CORRECTIONS);
  return () => stop.abort();

  function correct(count: number): void {
    if (stop.signal.aborted) return;
    const before = scroller.scrollTop;
    scroller.scrollTop += remaining();
    const hasMoved = Math.abs(scroller.scrollTop - before) >= 1;
    // It has arrived when it didn't move for two frames.
    const left = hasMoved ? count - 1 : Math.min(count - 1, 1);
    if (left > 0) requestAnimationFrame(() => correct(left));
    else stop.abort();
  }
}

/** Is aborted as soon as the reader scrolls, clicks or presses a key. */
export function untilReaderActs(view: Window): AbortController {
  const stop = new AbortController();
  for (const type of ['wheel', 'pointerdown', 'keydown']) {
    view.addEventListener(type, () => stop.abort(), { passive: true, capture: true, signal: stop.signal });
  }
  return stop;
}

async function glide(scroller: Element, way: number, signal: AbortSignal): Promise<void> {
  const duration = durationOf('--duration-slow');
  const start = performance.now();
  const from = scroller.scrollTop;
  for (let share = 0; share < 1 && !signal.aborted; ) {
    const now = await new Promise<number>(requestAnimationFrame);
    share = duration > 0 ? Math.min(1, Math.max(0, now - start) / duration) : 1;
    if (!signal.aborted) scroller.scrollTop = from + way * (1 - (1 - share) ** 3);
  }
}

/** None where the system asks for less movement. */
function durationOf(token: string): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue(token)) || 0;
}
