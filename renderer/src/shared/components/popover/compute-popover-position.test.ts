import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  type AnchorRect,
  computePopoverPosition,
  type PopoverPlacement,
} from './compute-popover-position.ts';

beforeEach(() => vi.stubGlobal('window', { innerWidth: 800, innerHeight: 600 }));
afterEach(() => vi.unstubAllGlobals());

const anchor = (left: number, top: number, width = 100, height = 20): AnchorRect => ({
  left,
  top,
  width,
  height,
  right: left + width,
  bottom: top + height,
});
const middle = anchor(300, 300);

test.each<[PopoverPlacement, AnchorRect, [number, number], [number, number, PopoverPlacement]]>([
  ['top', middle, [60, 40], [320, 252, 'top']],
  ['top-start', middle, [60, 40], [300, 252, 'top-start']],
  ['top-end', middle, [60, 40], [340, 252, 'top-end']],
  ['bottom', middle, [60, 40], [320, 328, 'bottom']],
  ['left', middle, [60, 40], [232, 290, 'left']],
  ['right', middle, [60, 40], [408, 290, 'right']],
  ['right-start', middle, [60, 40], [408, 300, 'right-start']],
  ['right-end', middle, [60, 40], [408, 280, 'right-end']],
  // On the other side where there is no room, keeping its place along the edge.
  ['top-start', anchor(300, 10), [60, 40], [300, 38, 'bottom']],
  ['bottom', anchor(300, 570), [60, 40], [320, 522, 'top']],
  ['left', anchor(20, 300), [60, 40], [128, 290, 'right']],
  ['right-end', anchor(690, 300), [60, 40], [622, 280, 'left']],
  // The flip looks at the window's edge, the clamp keeps the gap to it.
  ['top', anchor(300, 50), [60, 40], [320, 8, 'top']],
  ['right', anchor(600, 300), [720, 40], [8, 290, 'left']],
  ['bottom', anchor(300, 560), [60, 590], [320, 8, 'top']],
])('%s of %o with size %j', (placement, rect, [width, height], [x, y, actualPlacement]) => {
  expect(computePopoverPosition(rect, { width, height }, placement)).toEqual({ x, y, actualPlacement });
});
