import { useWindowKeys } from './use-window-keys.ts';

/**
 * Enter acts also where no control has the focus; a control answers it by itself. One press acts once:
 * held down it would run through the steps, and unprevented it would reach what the next step focuses.
 */
export function useEnterKey(onEnter: () => void): void {
  useWindowKeys((event) => {
    if (event.key !== 'Enter') return;
    const isAnswered = event.target instanceof Element && event.target.closest('button, input') !== null;
    if (event.repeat || !isAnswered) event.preventDefault();
    if (!event.repeat && !isAnswered) onEnter();
  });
}
