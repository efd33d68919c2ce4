import { type PointerEvent, type RefObject, useEffect, useRef } from 'react';
import styles from './scroll-bar.module.css';

const SHORTEST_PX = 32;

/**
 * A scroll bar over the pages. The browser's own would take room beside them
 * and change their width when it appears.
 */
export function ScrollBar({ scrollerRef }: { scrollerRef: RefObject<HTMLElement | null> }) {
  const thumbRef = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const scroller = scrollerRef.current;
    const thumb = thumbRef.current;
    if (!scroller || !thumb) return;
    const follow = () => {
      const { scrollTop, scrollHeight, clientHeight } = scroller;
      const { length, room } = measure(scroller);
      thumb.hidden = scrollHeight <= clientHeight + 1;
      thumb.style.height = `${length}px`;
      thumb.style.translate = `0 ${(scrollTop / (scrollHeight - clientHeight)) * room}px`;
    };
    scroller.addEventListener('scroll', follow, { passive: true });
    const sizes = new ResizeObserver(follow);
    for (const element of [scroller, ...scroller.children]) sizes.observe(element);
    return () => {
      scroller.removeEventListener('scroll', follow);
      sizes.disconnect();
    };
  }, [scrollerRef]);

  const drag = ({ currentTarget: thumb, pointerId, clientY }: PointerEvent<HTMLDivElement>) => {
    const scroller = scrollerRef.current;
    if (!scroller) return;
    const { scrollTop, scrollHeight, clientHeight } = scroller;
    const perPixel = (scrollHeight - clientHeight) / measure(scroller).room;
    thumb.setPointerCapture(pointerId);
    const move = (event: globalThis.PointerEvent) => {
      scroller.scrollTop = scrollTop + (event.clientY - clientY) * perPixel;
    };
    thumb.addEventListener('pointermove', move);
    thumb.addEventListener('lostpointercapture', () => thumb.removeEventListener('pointermove', move), {
      once: true,
    });
  };

  return (
    <div
      ref={thumbRef}
      className={styles.thumb}
      data-ui="pdf-viewer.scroll-bar"
      onPointerDown={drag}
      onWheel={({ deltaY }) => scrollerRef.current?.scrollBy({ top: deltaY })}
    />
  );
}

/** How long the bar is, and how far it can move. */
function measure({ scrollHeight, clientHeight }: HTMLElement): { length: number; room: number } {
  const length = Math.max(SHORTEST_PX, (clientHeight / scrollHeight) * clientHeight);
  return { length, room: clientHeight - length };
}
