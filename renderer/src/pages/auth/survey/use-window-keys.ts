import { useEffectEvent, useLayoutEffect } from 'react';

/** Hears keys wherever the focus is, but for those that an input method is composing with. */
export function useWindowKeys(onKey: (event: KeyboardEvent) => void): void {
  const handleKey = useEffectEvent(onKey);
  // Before the screen shows: whoever sees it may press a key.
  useLayoutEffect(() => {
    const listener = (event: KeyboardEvent) => {
      if (!event.isComposing) handleKey(event);
    };
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}
