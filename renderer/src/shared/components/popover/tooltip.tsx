import { Slot } from 'radix-ui';
import { type FocusEvent, type ReactElement, type ReactNode, useRef } from 'react';
import type { PopoverPlacement } from './compute-popover-position.ts';
import { POPOVER_ID } from './popover-layer.tsx';
import { useFloating } from './use-floating.ts';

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
  const { isOpen, open, openSoon, leave, close } = useFloating({ interactive });
  const floating = { content, placement, offset, className };
  const openByKey = ({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) => {
    // Whoever comes back from the card has seen it.
    const isBack = relatedTarget instanceof Element && relatedTarget.closest(`#${POPOVER_ID}`);
    if (opensOnFocus && !isBack && currentTarget.matches(':focus-visible')) open(currentTarget, floating);
  };

  return (
    <Slot.Root
      ref={triggerRef}
      aria-describedby={isOpen && describes ? POPOVER_ID : undefined}
      onPointerEnter={() => openSoon(triggerRef.current, floating)}
      onPointerLeave={leave}
      onPointerDown={interactive ? undefined : close}
      onClick={interactive ? undefined : close}
      onFocus={openByKey}
      onBlur={leave}
    >
      {children}
    </Slot.Root>
  );
}
