import { Slot } from 'radix-ui';
import { type ReactElement, type ReactNode, useEffect, useRef, useState } from 'react';
import type { PopoverPlacement } from './compute-popover-position.ts';
import { POPOVER_ID } from './popover-layer.tsx';
import { openPopover } from './popover-state.ts';

const OPEN_DELAY_MS = 400;
/** Long enough to cross the gap between the trigger and its card. */
const CARD_CLOSE_DELAY_MS = 150;

interface TooltipProps {
  content: ReactNode;
  placement?: PopoverPlacement;
  /** The gap to the child. */
  offset?: number;
  /** A card that can be entered, instead of a short note. */
  interactive?: boolean;
  className?: string;
  /** Whether it tells more than the child's own name, and is read out after it. */
  describes?: boolean;
  /** Also for the keyboard, on which it would follow every step through a list. */
  opensOnFocus?: boolean;
  /** The one element that it belongs to. */
  children: ReactElement;
}

/** Shows its content while the pointer or the keyboard focus rests on the child. */
export function Tooltip({
  content,
  placement = 'top',
  offset,
  interactive = false,
  className,
  describes = true,
  opensOnFocus = true,
  children,
}: TooltipProps) {
  const triggerRef = useRef<HTMLElement>(null);
  const closeRef = useRef<() => void>(undefined);
  const timerRef = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isOpen, setIsOpen] = useState(false);

  const keep = () => clearTimeout(timerRef.current);
  const close = () => {
    keep();
    closeRef.current?.();
    setIsOpen(false);
  };
  const leave = () => {
    keep();
    if (interactive) timerRef.current = setTimeout(close, CARD_CLOSE_DELAY_MS);
    else close();
  };
  const open = () => {
    if (!content || !triggerRef.current) return;
    const triggerRect = triggerRef.current.getBoundingClientRect();
    const state = { content, triggerRect, placement, offset, interactive, className };
    closeRef.current = openPopover({ ...state, onEnter: keep, onLeave: leave });
    setIsOpen(true);
  };
  const openSoon = () => {
    keep();
    timerRef.current = setTimeout(open, OPEN_DELAY_MS);
  };

  useEffect(
    () => () => {
      clearTimeout(timerRef.current);
      closeRef.current?.();
    },
    [],
  );

  return (
    <Slot.Root
      ref={triggerRef}
      aria-describedby={isOpen && describes ? POPOVER_ID : undefined}
      onPointerEnter={openSoon}
      onPointerLeave={leave}
      onPointerDown={interactive ? undefined : close}
      onClick={interactive ? undefined : close}
      onFocus={(event) => opensOnFocus && event.currentTarget.matches(':focus-visible') && open()}
      onBlur={leave}
    >
      {children}
    </Slot.Root>
  );
}
