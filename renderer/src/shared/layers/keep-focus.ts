import { beforeNextKey } from '../keyboard/before-next-key.ts';
import { isReachable, rememberPlace } from './remember-place.ts';
import { rememberField, returnToField } from './typing-area.ts';

/**
 * Keeps the keyboard where people go on, so that no key is lost. A button that is busy for a while has the focus again
 * afterwards; when what had it goes, such as a line that was deleted, the field of its area takes over, or else what
 * lies nearest to its place. Whatever asks for the focus itself is left alone.
 */
export function keepFocus(): () => void {
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  let stopWaiting = () => {};

  const follow = ({ target, relatedTarget }: FocusEvent) => {
    // A window that loses the focus keeps its own.
    const isLost = relatedTarget === null && document.activeElement !== target;
    if (!isLost || !(target instanceof HTMLElement)) return;
    stopWaiting();
    stopWaiting = replace(target);
  };
  document.addEventListener('focusout', follow, options);
  // No click comes from what is disabled.
  document.addEventListener('pointerup', returnToField, options);
  return () => {
    listeners.abort();
    stopWaiting();
  };
}

/** Called while the element still stands there, perhaps for the last time. */
function replace(element: HTMLElement): () => void {
  const findField = rememberField(element);
  const findNearest = rememberPlace(element);
  const frame = element.parentElement?.closest<HTMLElement>('[role="dialog"], [tabindex="-1"]');
  const settle = () => {
    const { activeElement } = document;
    // Dialogs take a focus that is lost within them.
    const isFree = activeElement === document.body || activeElement === frame;
    const isBusy = element.isConnected && element.matches(':disabled');
    const field = findField();
    if (isFree && isBusy && !field) {
      // Its neighbour would take the next Enter for itself; and from outside, the tabulator would lead to what a dialog
      // covers.
      frame?.focus({ preventScroll: true });
      return;
    }
    stop();
    if (!isFree) return;
    const nearest = isReachable(element) ? element : (field ?? findNearest());
    nearest?.focus({ preventScroll: true });
  };
  const changes = new MutationObserver(settle);
  // By then its successor has asked for the focus.
  const stopWaiting = beforeNextKey(() => {
    if (isReachable(element)) return;
    changes.observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled'] });
    settle();
  });
  const stop = () => {
    stopWaiting();
    changes.disconnect();
  };
  return stop;
}
