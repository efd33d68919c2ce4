// @vitest-environment jsdom
import '#renderer/shared/testing/missing-features.ts';
import '#renderer/shared/testing/clean-dom.ts';
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { DragScrollStrip } from './drag-scroll-strip.tsx';

/** jsdom has no layout: 300 of 500 pixels are seen. */
function showStrip(anchor: 'start' | 'end') {
  // Set on the prototype, so every element reports these sizes, including the scroller that the
  // component measures.
  vi.spyOn(Element.prototype, 'clientWidth', 'get').mockReturnValue(300);
  vi.spyOn(Element.prototype, 'scrollWidth', 'get').mockReturnValue(500);
  // Stands in for pointer capture, which the component calls while dragging, by remembering the
  // captured ids.
  const captured = new Set<number>();
  Object.assign(Element.prototype, {
    setPointerCapture: (id: number) => captured.add(id),
    releasePointerCapture: (id: number) => captured.delete(id),
    hasPointerCapture: (id: number) => captured.has(id),
  });
  render(
    <DragScrollStrip anchor={anchor}>
      <button type="button">Bold</button>
      <hr />
    </DragScrollStrip>,
  );
  const [button, space] = [screen.getByRole('button'), screen.getByRole('separator')];
  // The button lies in the content element, whose parent is the element that scrolls.
  const scroller = button.parentElement?.parentElement as HTMLElement;
  const drag = (target: Element, to: number) => {
    fireEvent.pointerDown(target, { pointerId: 1, button: 0, clientX: 200 });
    fireEvent.pointerMove(scroller, { pointerId: 1, clientX: to });
    fireEvent.pointerUp(scroller, { pointerId: 1 });
    // A move after the release must change nothing. If the drag were still active, this one would
    // scroll to a different place than the value under test.
    fireEvent.pointerMove(scroller, { pointerId: 1, clientX: 0 });
    return scroller.scrollLeft;
  };
  return { button, space, scroller, drag };
}

test('a strip can be dragged between its controls, but not by them', () => {
  const { button, space, drag } = showStrip('start');
  // The press begins on a control, so the strip stays where it is.
  expect(drag(button, 140)).toBe(0);
  // Moving from 200 to 140 scrolls by 60.
  expect(drag(space, 140)).toBe(60);
  // This drag starts at the 60 reached before, and moving 30 to the right takes it back to 30.
  expect(drag(space, 230)).toBe(30);
});

test('an indicator shows the visible part, and a strip can begin at its end', () => {
  const { scroller } = showStrip('end');
  // The strip sets `scrollLeft` to the full width of 500. A browser would limit it to 200, but
  // jsdom keeps the value.
  expect(scroller.scrollLeft).toBe(500);
  scroller.scrollLeft = 100;
  fireEvent.scroll(scroller);
  // 100 of 500 is 20%, and 300 of 500 is 60%.
  expect(scroller.nextElementSibling).toMatchObject({ hidden: false, style: { left: '20%', width: '60%' } });
  // Content is hidden on both sides, as 100 is above 0 and 100 + 300 is below 499.
  expect(scroller.matches('[data-more-left][data-more-right]')).toBe(true);
});
