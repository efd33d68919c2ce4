export type PopoverPlacement =
  'top' | 'top-start' | 'top-end' | 'bottom' | 'left' | 'right' | 'right-start' | 'right-end';

export type AnchorRect = Pick<DOMRectReadOnly, 'left' | 'top' | 'right' | 'bottom' | 'width' | 'height'>;

interface Size {
  width: number;
  height: number;
}

interface Point {
  x: number;
  y: number;
}

type Position = Point & { actualPlacement: PopoverPlacement };

const DEFAULT_POPOVER_GAP = 8;

/** Beside the anchor, on the other side where it would leave the window, and always inside the window. */
export function computePopoverPosition(
  anchor: AnchorRect,
  size: Size,
  placement: PopoverPlacement,
  gap = DEFAULT_POPOVER_GAP,
): Position {
  const { x, y, actualPlacement } = flip(
    placeBeside(anchor, size, placement, gap),
    anchor,
    size,
    placement,
    gap,
  );
  return {
    x: clamp(x, size.width, window.innerWidth, gap),
    y: clamp(y, size.height, window.innerHeight, gap),
    actualPlacement,
  };
}

function placeBeside(anchor: AnchorRect, size: Size, placement: PopoverPlacement, gap: number): Point {
  const centerX = anchor.left + (anchor.width - size.width) / 2;
  const centerY = anchor.top + (anchor.height - size.height) / 2;
  const above = anchor.top - size.height - gap;
  const after = anchor.right + gap;
  switch (placement) {
    case 'top':
      return { x: centerX, y: above };
    case 'top-start':
      return { x: anchor.left, y: above };
    case 'top-end':
      return { x: anchor.right - size.width, y: above };
    case 'bottom':
      return { x: centerX, y: anchor.bottom + gap };
    case 'left':
      return { x: anchor.left - size.width - gap, y: centerY };
    case 'right':
      return { x: after, y: centerY };
    case 'right-start':
      return { x: after, y: anchor.top };
    case 'right-end':
      return { x: after, y: anchor.bottom - size.height };
    default:
      return { x: 0, y: 0 };
  }
}

function flip(
  { x, y }: Point,
  anchor: AnchorRect,
  size: Size,
  placement: PopoverPlacement,
  gap: number,
): Position {
  if (placement.startsWith('top') && y < 0) {
    return { x, y: anchor.bottom + gap, actualPlacement: 'bottom' };
  }
  if (placement === 'bottom' && y + size.height > window.innerHeight) {
    return { x, y: anchor.top - size.height - gap, actualPlacement: 'top' };
  }
  if (placement === 'left' && x < 0) {
    return { x: anchor.right + gap, y, actualPlacement: 'right' };
  }
  if (placement.startsWith('right') && x + size.width > window.innerWidth) {
    return { x: anchor.left - size.width - gap, y, actualPlacement: 'left' };
  }
  return { x, y, actualPlacement: placement };
}

function clamp(start: number, length: number, available: number, gap: number): number {
  if (start < gap) return gap;
  return start + length > available - gap ? available - length - gap : start;
}
