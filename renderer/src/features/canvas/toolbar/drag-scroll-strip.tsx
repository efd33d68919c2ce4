/*
 * Lets a row of controls scroll sideways by dragging the space between them, and shows the visible
 * part in a thin indicator. The pointer handlers share `dragRef`, which is set from the press to
 * the release or cancellation and is null otherwise. Changing `scrollLeft` causes a scroll event,
 * and this calls `showPlace`, which writes straight to the DOM, so neither dragging nor scrolling
 * renders the component again.
 */
import { type PointerEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './drag-scroll-strip.module.css';

/** If the pointer moves no further, it is a click and not a drag. */
const STILL_A_PRESS_PX = 2;
/**
 * A press on or inside one of these belongs to the control and never begins a drag.
 */
const CONTROLS = 'button, select, input, textarea, a, [role="button"]';

interface DragScrollStripProps {
  children: ReactNode;
  /** The side that is visible at first, and after the strip has changed its size. */
  anchor?: 'start' | 'end';
  className?: string;
  contentClassName?: string;
}

/** A row that can be dragged sideways if it doesn't fit. A thin line below it shows which part is visible. */
export function DragScrollStrip({
  children,
  anchor = 'start',
  className = '',
  contentClassName = '',
}: DragScrollStripProps) {
  const scrollerRef = useRef<HTMLDivElement>(null);
  const indicatorRef = useRef<HTMLDivElement>(null);
  // Holds where the press began and how far the strip was scrolled then, so each move is measured
  // from the start and not from the move before.
  const dragRef = useRef<{ pointerId: number; startX: number; scrollLeft: number; hasDragged: boolean }>(
    null,
  );

  const showPlace = () => {
    const [scroller, indicator] = [scrollerRef.current, indicatorRef.current];
    if (!scroller || !indicator) return;
    const { scrollLeft, scrollWidth, clientWidth } = scroller;
    indicator.hidden = scrollWidth <= clientWidth;
    // The indicator has the proportions of the strip: with 300 of 500 pixels visible and 100
    // scrolled past, it is 60% wide and begins at 20%.
    indicator.style.width = `${(clientWidth / scrollWidth) * 100}%`;
    indicator.style.left = `${(scrollLeft / scrollWidth) * 100}%`;
    scroller.toggleAttribute('data-more-left', scrollLeft > 0);
    // `scrollLeft` can be a fraction while the widths are rounded, so the last pixel is ignored.
    // Otherwise a strip at its end could still claim to have more.
    scroller.toggleAttribute('data-more-right', scrollLeft + clientWidth < scrollWidth - 1);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: `showPlace` reads nothing but refs.
  useLayoutEffect(() => {
    const scroller = scrollerRef.current;
    if (!scroller) return;
    const adjust = () => {
      if (anchor === 'end') scroller.scrollLeft = scroller.scrollWidth;
      showPlace();
    };
    adjust();
    const sizes = new ResizeObserver(adjust);
    // The content is observed as well as the scroller, because it can grow or shrink while the
    // scroller keeps its width.
    for (const element of [scroller, ...scroller.children]) sizes.observe(element);
    return () => sizes.disconnect();
  }, [anchor]);

  const start = (press: PointerEvent<HTMLDivElement>) => {
    const { button, pointerId, pointerType, clientX, currentTarget, target } = press;
    const { scrollLeft, scrollWidth, clientWidth } = currentTarget;
    // Only the main button drags, and only if something is hidden. Touch is left to the browser's
    // own scrolling.
    if (button !== 0 || pointerType === 'touch' || scrollWidth <= clientWidth) return;
    if (target instanceof Element && target.closest(CONTROLS)) return;
    dragRef.current = { pointerId, startX: clientX, scrollLeft, hasDragged: false };
    // With the capture, moves and the release still arrive here when the pointer leaves the strip.
    currentTarget.setPointerCapture(pointerId);
    currentTarget.dataset.dragged = 'true';
  };
  const move = (event: PointerEvent<HTMLDivElement>) => {
    const drag = dragRef.current;
    if (drag?.pointerId !== event.pointerId) return;
    const distance = drag.startX - event.clientX;
    // Stays true once the limit is passed, even if the pointer returns to its start. It decides
    // only about `preventDefault`, as the strip follows from the first pixel.
    drag.hasDragged ||= Math.abs(distance) > STILL_A_PRESS_PX;
    // Dragging to the left raises `scrollLeft`: from 200 to 140 adds 60. The browser limits the
    // value at both ends.
    event.currentTarget.scrollLeft = drag.scrollLeft + distance;
    if (drag.hasDragged) event.preventDefault();
  };
  const end = ({ pointerId, currentTarget }: PointerEvent<HTMLDivElement>) => {
    // Another pointer can't end this drag.
    if (dragRef.current?.pointerId !== pointerId) return;
    dragRef.current = null;
    // The browser may have released the capture already, and releasing it again for a pointer that
    // is gone would throw.
    if (currentTarget.hasPointerCapture(pointerId)) currentTarget.releasePointerCapture(pointerId);
    delete currentTarget.dataset.dragged;
  };

  return (
    <div className={`${styles.strip} ${className}`}>
      <div
        ref={scrollerRef}
        className={styles.scroller}
        onScroll={showPlace}
        onPointerDown={start}
        onPointerMove={move}
        onPointerUp={end}
        onPointerCancel={end}
      >
        <div className={`${styles.content} ${contentClassName}`}>{children}</div>
      </div>
      <div ref={indicatorRef} className={styles.indicator} aria-hidden="true" hidden />
    </div>
  );
}
