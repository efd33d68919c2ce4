// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import '#renderer/shared/testing/clean-dom.ts';
import { useDropTarget } from './use-drop-target.ts';

/**
 * Takes any drag as a move and shows `isOver` as `aria-current`. The label is what gives a section
 * the role of a region, by which the test finds it.
 */
function Target({ name, onDrop, children }: { name: string; onDrop: () => void; children?: ReactNode }) {
  const { isOver, dropHandlers } = useDropTarget({ accepts: () => 'move', onDrop });
  return (
    <section aria-label={name} aria-current={isOver} {...dropHandlers}>
      {children}
    </section>
  );
}

test('only the innermost target takes a drop, and stays marked while the drag moves within it', () => {
  const drops = { outer: vi.fn(), inner: vi.fn() };
  render(
    <Target name="outer" onDrop={drops.outer}>
      <Target name="inner" onDrop={drops.inner}>
        <p>text</p>
      </Target>
    </Target>,
  );
  const [outer, inner] = ['outer', 'inner'].map((name) => screen.getByRole('region', { name }));
  if (!outer || !inner) throw new Error('Nothing is shown');
  const marks = () => [outer.ariaCurrent, inner.ariaCurrent];

  // The hook writes `dropEffect` to the data transfer, so there has to be an object to write to.
  fireEvent.dragEnter(inner, { dataTransfer: {} });
  // `relatedTarget` is where the pointer goes next; the hook compares it with the element to tell
  // a step onto a child from a real leave.
  const leaveFor = (relatedTarget: Element) =>
    fireEvent(inner, new MouseEvent('dragleave', { bubbles: true, relatedTarget }));
  leaveFor(screen.getByText('text'));
  expect(marks()).toEqual(['false', 'true']);
  leaveFor(outer);
  expect(marks()).toEqual(['false', 'false']);
  // The inner target stops the event, so the outer one, which would accept it too, counts no drop.
  fireEvent.drop(inner, { dataTransfer: {} });
  expect([drops.outer.mock.calls.length, drops.inner.mock.calls.length]).toEqual([0, 1]);
});
