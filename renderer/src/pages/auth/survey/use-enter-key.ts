import { useWindowKeys } from './use-window-keys.ts';

/**
 * Handles Enter where no control has the focus, and on options, which would ignore it until React has rendered
 * that they are selected. Other controls handle it themselves. Repeats of a held key are ignored, since they would run
 * through all steps; the default is prevented, since it would press what the next step focuses.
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
