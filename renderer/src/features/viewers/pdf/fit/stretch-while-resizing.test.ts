// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { stretchWhileResizing } from './stretch-while-resizing.ts';

beforeEach(() => {
  vi.useFakeTimers();
  // A busy machine reports sizes late.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      /**
       * Never calls back, so a new size can only be noticed through `whenDrawn`.
       */
      observe() {}
      disconnect() {}
    },
  );
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('content is drawn only when it has the size of its container, reported or not', async () => {
  const container = document.createElement('div');
  container.append(document.createElement('div'));
  // Stands in for layout, which jsdom doesn't do. It must be configurable, or the second width
  // couldn't be set.
  const resizeTo = (clientWidth: number) =>
    Object.defineProperty(container, 'clientWidth', { value: clientWidth, configurable: true });
  const draw = vi.fn();
  const { whenDrawn } = stretchWhileResizing(container, { isFitted: () => true, draw });
  // The first width is a first drawing, with a delay of 0; the second has to rest before it is
  // drawn.
  for (const width of [600, 700]) {
    resizeTo(width);
    const drawn = whenDrawn();
    expect(draw).not.toHaveBeenCalled();
    await vi.runAllTimersAsync();
    await drawn;
    expect(draw).toHaveBeenCalledOnce();
    draw.mockClear();
  }
  // The width is still 700, so no timer starts and the promise is already resolved.
  await whenDrawn();
  expect(draw).not.toHaveBeenCalled();
});
