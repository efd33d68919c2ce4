import { useEffectEvent, useLayoutEffect } from 'react';

/** Listens to keys wherever the focus is, except those that an input method is using. */
export function useWindowKeys(onKey: (event: KeyboardEvent) => void): void {
  const handleKey = useEffectEvent(onKey);
  // A layout effect, so that no key is missed once the screen is visible.
  useLayoutEffect(() => {
    const listener = (event: KeyboardEvent) => {
      if (!event.isComposing) handleKey(event);
    };
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}
