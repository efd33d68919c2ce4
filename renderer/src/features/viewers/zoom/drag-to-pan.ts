/** Scrolls an element by dragging, from the given press until the button is released. */
export function dragToPan(scroller: HTMLElement, press: PointerEvent): void {
  if (press.button !== 0 || press.pointerType !== 'mouse') return;
  const start = { x: press.clientX + scroller.scrollLeft, y: press.clientY + scroller.scrollTop };
  const released = new AbortController();
  scroller.setPointerCapture(press.pointerId);
  const move = ({ clientX, clientY }: PointerEvent) =>
    scroller.scrollTo({ left: start.x - clientX, top: start.y - clientY });
  scroller.addEventListener('pointermove', move, { signal: released.signal });
  scroller.addEventListener('lostpointercapture', () => released.abort(), { signal: released.signal });
}
