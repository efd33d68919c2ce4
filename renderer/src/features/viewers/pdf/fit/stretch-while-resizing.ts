/** How long the size must stay the same before the content is drawn for it. */
const REST_MS = 150;

interface StretchOptions {
  /** Whether the content is as wide as its container at all. */
  isFitted: () => boolean;
  /** Draws the content for the present size. */
  draw: () => void;
}

interface Stretching {
  /** Resolves when the content is drawn for the current size. */
  whenDrawn(): Promise<void>;
  stop(): void;
}

/**
 * Scales slow content like a picture while its container is resized, and draws it again
 * when the size stays the same.
 */
export function stretchWhileResizing(container: HTMLElement, { isFitted, draw }: StretchOptions): Stretching {
  const content = container.firstElementChild as HTMLElement;
  let drawnWidth = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let drawn = Promise.withResolvers<void>();

  const stretchTo = (width: number) => {
    const isStretched = width !== drawnWidth;
    Object.assign(content.style, {
      width: isStretched ? `${drawnWidth}px` : '',
      transform: isStretched ? `scale(${width / drawnWidth})` : '',
      transformOrigin: '0 0',
      willChange: isStretched ? 'transform' : '',
    });
    // Rounded, the picture may be a little too wide.
    container.style.overflowX = isStretched ? 'hidden' : '';
  };
  const rest = () => {
    stretchTo(drawnWidth);
    drawnWidth = container.clientWidth;
    draw();
    timer = undefined;
    drawn.resolve();
  };
  let knownSize = '';
  const noticeSize = () => {
    const size = `${container.clientWidth} ${container.clientHeight}`;
    if (size === knownSize) return;
    knownSize = size;
    if (drawnWidth > 0 && isFitted()) stretchTo(container.clientWidth);
    if (drawnWidth > 0 && timer === undefined) drawn = Promise.withResolvers();
    clearTimeout(timer);
    timer = setTimeout(rest, drawnWidth > 0 ? REST_MS : 0);
  };
  const observer = new ResizeObserver(noticeSize);
  observer.observe(container);
  return {
    whenDrawn() {
      // The observer only hears of it in the next frame, which a busy machine may show much later.
      noticeSize();
      return drawn.promise;
    },
    stop() {
      observer.disconnect();
      clearTimeout(timer);
    },
  };
}
