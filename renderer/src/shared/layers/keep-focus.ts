import { isReachable, rememberPlace } from './remember-place.ts';

/**
 * Keeps the keyboard where it was. A button that is busy for a while has the focus again afterwards; when what had it
 * goes, such as a line that was deleted, what lies nearest to its place takes over. Whatever asks for the focus itself
 * is left alone.
 */
export function keepFocus(): () => void {
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  let isKeyboardUsed = false;
  let stopWaiting = () => {};

  const follow = ({ target, relatedTarget }: FocusEvent) => {
    // A window that loses the focus keeps its own.
    const isLost = relatedTarget === null && document.activeElement !== target;
    if (!isLost || !(target instanceof HTMLElement)) return;
    const dialog = target.closest<HTMLElement>('[role="dialog"]');
    if (isKeyboardUsed || dialog) {
      stopWaiting();
      stopWaiting = replace(target, dialog);
    }
  };
  document.addEventListener('focusout', follow, options);
  document.addEventListener('keydown', () => (isKeyboardUsed = true), options);
  document.addEventListener('pointerdown', () => (isKeyboardUsed = false), options);
  return () => {
    listeners.abort();
    stopWaiting();
  };
}

/** Called while the element still stands there, perhaps for the last time. */
function replace(element: HTMLElement, dialog: HTMLElement | null): () => void {
  const findNearest = rememberPlace(element);
  const settle = () => {
    const { activeElement } = document;
    // Dialogs take a focus that is lost within them.
    const isFree = activeElement === document.body || activeElement === dialog;
    const isBusy = element.isConnected && element.matches(':disabled');
    if (isFree && isBusy) {
      // From outside, the tabulator would lead to what the dialog covers.
      dialog?.focus({ preventScroll: true });
      return;
    }
    stop();
    if (isFree) (isReachable(element) ? element : findNearest())?.focus({ preventScroll: true });
  };
  const changes = new MutationObserver(settle);
  // By then its successor has asked for the focus.
  const timer = setTimeout(() => {
    if (isReachable(element)) return;
    changes.observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled'] });
    settle();
  });
  const stop = () => {
    clearTimeout(timer);
    changes.disconnect();
  };
  return stop;
}
