import { atom, getDefaultStore } from 'jotai';
import type { ReactNode } from 'react';
import type { AnchorRect, PopoverPlacement } from './compute-popover-position.ts';

export interface PopoverState {
  content: ReactNode;
  /** The element that opened it, if the keyboard leads from there into the card. */
  trigger?: HTMLElement;
  /** Of the element that opened it, in viewport coordinates. */
  triggerRect: AnchorRect;
  placement: PopoverPlacement;
  /** The gap to the trigger. */
  offset?: number;
  /** Whether it can be entered, pressed and read at leisure; otherwise the pointer passes through. */
  interactive: boolean;
  className?: string;
  onEnter?: () => void;
  onLeave?: () => void;
}

/** The page's one floating note: a tooltip or a card. */
export const popoverAtom = atom<PopoverState | null>(null);

/** Returns what closes this popover, and no other that has taken its place since. */
export function openPopover(popover: PopoverState): () => void {
  const store = getDefaultStore();
  store.set(popoverAtom, popover);
  return () => store.set(popoverAtom, (current) => (current === popover ? null : current));
}

export function closePopover(): void {
  getDefaultStore().set(popoverAtom, null);
}
