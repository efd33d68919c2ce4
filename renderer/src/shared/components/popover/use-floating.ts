import { useEffect, useRef, useState } from 'react';
import { openPopover, type PopoverState } from './popover-state.ts';

const OPEN_DELAY_MS = 400;
/** Long enough to cross the gap between the trigger and its card. */
const CARD_CLOSE_DELAY_MS = 150;

export type Floating = Omit<PopoverState, 'trigger' | 'triggerRect' | 'onEnter' | 'onLeave'>;

/** Opens and closes a tooltip or a card as the pointer comes to its trigger and leaves both. */
export function useFloating({ interactive }: Pick<Floating, 'interactive'>) {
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
  const open = (trigger: HTMLElement | null, floating: Omit<Floating, 'interactive'>) => {
    if (!floating.content || !trigger?.isConnected) return;
    keep();
    const triggerRect = trigger.getBoundingClientRect();
    closeRef.current = openPopover({
      ...floating,
      ...(interactive && { trigger }),
      interactive,
      triggerRect,
      onEnter: keep,
      onLeave: leave,
    });
    setIsOpen(true);
  };
  const openSoon = (...asked: Parameters<typeof open>) => {
    keep();
    timerRef.current = setTimeout(() => open(...asked), OPEN_DELAY_MS);
  };

  useEffect(
    () => () => {
      clearTimeout(timerRef.current);
      closeRef.current?.();
    },
    [],
  );
  return { isOpen, open, openSoon, leave, close };
}
