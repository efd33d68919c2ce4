// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import '#renderer/shared/testing/clean-dom.ts';
import { type ResizeDragOptions, useResizeDrag } from './use-resize-drag.ts';

const heard = { onStart: vi.fn(), onMove: vi.fn(), onEnd: vi.fn(), onCancel: vi.fn() };

function Edge(options: Partial<ResizeDragOptions>) {
  const { isDragging, startDrag } = useResizeDrag({ ...heard, cursor: 'col-resize', ...options });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for any edge.
    <div onMouseDown={startDrag}>{isDragging ? 'dragging' : 'edge'}</div>
  );
}

const overlay = () => document.querySelector('[data-ui="resize-drag.overlay"]');
const press = (button = 0) => fireEvent.mouseDown(screen.getByText('edge'), { button });
const counts = () => Object.values(heard).map(({ mock }) => mock.calls.length);

beforeEach(() => {
  for (const listener of Object.values(heard)) listener.mockClear();
});

test('it follows the pointer until the button is released, under its own cursor', () => {
  document.body.style.cursor = 'default';
  render(<Edge />);
  press(2);
  expect(overlay()).toBeNull();
  press();
  screen.getByText('dragging');
  expect(document.body.style.cursor).toBe('col-resize');
  fireEvent.mouseMove(window, { clientX: 50, buttons: 1 });
  expect(heard.onMove.mock.lastCall?.[0].clientX).toBe(50);
  fireEvent.mouseUp(window);
  expect(counts()).toEqual([1, 1, 1, 0]);
  expect([overlay(), document.body.style.cursor]).toEqual([null, 'default']);
});

test('a release outside the window ends it with the next move', () => {
  render(<Edge />);
  press();
  fireEvent.mouseMove(window, { buttons: 0 });
  fireEvent.mouseMove(window, { buttons: 1 });
  expect(counts()).toEqual([1, 0, 1, 0]);
});

test.each([
  ['the window loses the focus', () => fireEvent.blur(window)],
  ['the edge goes away', (unmount: () => void) => unmount()],
])('it is cancelled when %s', (_when, happen) => {
  const { unmount } = render(<Edge />);
  press();
  happen(unmount);
  expect(counts()).toEqual([1, 0, 0, 1]);
  expect(overlay()).toBeNull();
});
