import { type RefObject, useLayoutEffect } from 'react';

/** Focuses the first field of a screen or the selected option; without either, its heading. */
export function useFirstFocus(screenRef: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const screen = screenRef.current;
    if (!screen || screen.contains(document.activeElement)) return;
    const start =
      screen.querySelector<HTMLElement>('input:not([type="radio"]), input:checked') ??
      screen.querySelector<HTMLElement>('input') ??
      screen.querySelector('h1');
    start?.focus();
  }, [screenRef]);
}
