import { useWindowKeys } from './use-window-keys.ts';

/**
 * Enter acts also where no control has the focus, and on an option, which would not answer it until the screen shows
 * that it is chosen. Other controls answer it by themselves. One press acts once: held down it would run through the
 * steps, and unprevented it would reach what the next step focuses.
 */
export function useEnterKey(onEnter: () => void): void {
  useWindowKeys((event) => {
    if (event.key !== 'Enter') return;
    const isAnswered =
      event.target instanceof Element && event.target.closest('button, input:not([type="radio"])') !== null;
    if (event.repeat || !isAnswered) event.preventDefault();
    if (!event.repeat && !isAnswered) onEnter();
  });
}
