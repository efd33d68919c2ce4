import { useLayoutEffect, useRef, useState } from 'react';
import { toast } from 'sonner';

/**
 * Tells whether an action runs. Controls that are disabled meanwhile lose the focus; it goes back to
 * them afterwards, so that the keyboard goes on where it was.
 */
export function usePendingAction(
  action: () => Promise<void>,
): [run: () => Promise<void>, isPending: boolean] {
  const [isPending, setIsPending] = useState(false);
  const focusedRef = useRef<Element | null>(null);

  useLayoutEffect(() => {
    const isFocusLost = document.activeElement === null || document.activeElement === document.body;
    if (!isPending && isFocusLost && focusedRef.current instanceof HTMLElement) focusedRef.current.focus();
  }, [isPending]);

  const run = async () => {
    // The error of an earlier attempt no longer applies.
    toast.dismiss();
    focusedRef.current = document.activeElement;
    setIsPending(true);
    try {
      await action();
    } finally {
      setIsPending(false);
    }
  };
  return [run, isPending];
}
