import type { KeyboardEvent } from 'react';

/** Lets the arrow keys walk through the options of an open list, round its ends. */
export function moveOptionFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const options = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="option"]')];
  const focused = options.findIndex((option) => option.matches(':focus'));
  options.at((focused + step) % options.length)?.focus();
}
