import { useLayoutEffect, useRef } from 'react';

/** For an overlay's `onCloseAutoFocus`: gives the focus back to what had it, unless it has gone elsewhere since. */
export function useReturnedFocus(): (event: Event) => void {
  const previousRef = useRef<Element | null>(null);

  // By now the page beneath has moved the focus if it changed together with the overlay, which takes it only later.
  useLayoutEffect(() => {
    previousRef.current ??= document.activeElement;
  }, []);

  return (event) => {
    event.preventDefault();
    const isLost = document.activeElement === null || document.activeElement === document.body;
    const previous = previousRef.current;
    if (isLost && previous instanceof HTMLElement) previous.focus({ preventScroll: true });
  };
}
