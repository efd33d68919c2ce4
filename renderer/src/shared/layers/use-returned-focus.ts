import { useLayoutEffect, useRef } from 'react';
import { rememberPlace } from './remember-place.ts';
import { rememberField } from './typing-area.ts';

interface ReturnedFocus {
  returnFocus(): void;
  /** For the overlay: leaves the focus alone if it has gone elsewhere since. */
  onCloseAutoFocus(event: Event): void;
}

/**
 * Gives the focus back to what had it before an overlay opened, to the field that this belongs to, or to what lies
 * nearest to its place.
 */
export function useReturnedFocus(): ReturnedFocus {
  const previousRef = useRef<Element | null>(null);
  const findNearestRef = useRef<() => HTMLElement | undefined>(undefined);

  const returnFocus = () => {
    const previous = previousRef.current;
    const next = previous?.isConnected ? (rememberField(previous)() ?? previous) : findNearestRef.current?.();
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the overlay comes and goes.
  useLayoutEffect(() => {
    // By now the page beneath has moved the focus if it changed together with the overlay, which takes it only later.
    if (!previousRef.current && document.activeElement) {
      previousRef.current = document.activeElement;
      findNearestRef.current = rememberPlace(document.activeElement);
    }
    return () => {
      const { activeElement: last } = document;
      // The overlay's own event comes in a task of its own, and the next key may be sooner.
      queueMicrotask(() => {
        if (!last?.isConnected && document.activeElement === document.body) returnFocus();
      });
    };
  }, []);
  return {
    returnFocus,
    onCloseAutoFocus: (event) => {
      event.preventDefault();
      if (document.activeElement === null || document.activeElement === document.body) returnFocus();
    },
  };
}
