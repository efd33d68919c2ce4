import { type RefObject, useEffect, useRef } from 'react';

/** How near to an end of the strip the pointer scrolls it, and by how much at most in a frame. */
const EDGE = 72;
const LONGEST_STEP = 18;

interface ScrollState {
  clientX: number;
  containerLeft: number;
  containerRight: number;
  scrollLeft: number;
  maxScrollLeft: number;
}

/** Faster towards the edge; negative to the left. */
export function computeAutoScrollStep({
  clientX,
  containerLeft,
  containerRight,
  scrollLeft,
  maxScrollLeft,
}: ScrollState): number {
  const stepAt = (distance: number) => Math.ceil((LONGEST_STEP * (EDGE - Math.max(0, distance))) / EDGE);
  const toLeft = clientX - containerLeft;
  if (toLeft < EDGE && scrollLeft > 0) return -stepAt(toLeft);
  const toRight = containerRight - clientX;
  return toRight < EDGE && scrollLeft < maxScrollLeft ? stepAt(toRight) : 0;
}

/** Scrolls the strip for as long as a drag stays near one of its ends. */
export function useTabStripAutoScroll(containerRef: RefObject<HTMLElement | null>) {
  const step = useRef(0);
  const frame = useRef(0);

  const stopAutoScroll = () => {
    step.current = 0;
    cancelAnimationFrame(frame.current);
    frame.current = 0;
  };
  const scroll = () => {
    const strip = containerRef.current;
    const before = strip?.scrollLeft;
    if (strip) strip.scrollLeft += step.current;
    if (strip?.scrollLeft === before) stopAutoScroll();
    else frame.current = requestAnimationFrame(scroll);
  };
  const updateAutoScroll = (clientX: number) => {
    const strip = containerRef.current;
    if (!strip) return;
    const { left, right } = strip.getBoundingClientRect();
    step.current = computeAutoScrollStep({
      clientX,
      containerLeft: left,
      containerRight: right,
      scrollLeft: strip.scrollLeft,
      maxScrollLeft: strip.scrollWidth - strip.clientWidth,
    });
    if (step.current === 0) stopAutoScroll();
    else if (frame.current === 0) frame.current = requestAnimationFrame(scroll);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads nothing but references.
  useEffect(() => stopAutoScroll, []);
  return { updateAutoScroll, stopAutoScroll };
}
