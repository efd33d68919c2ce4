import { isCommandKey, isTextField } from '#renderer/shared/keyboard/keys.ts';

/**
 * Hears of Ctrl+F and ⌘F before the rest of the page, when they are meant for this viewer: its pane has the focus, and
 * nobody writes elsewhere. `ownParts` selects what belongs to it though it stands outside. Answers how to stop.
 */
export function listenToFindKeys(viewer: HTMLElement, openFind: () => void, ownParts?: string): () => void {
  const listen = (event: KeyboardEvent) => {
    const { target } = event;
    if (!isCommandKey(event, 'KeyF')) return;
    const isInside = target instanceof Node && viewer.contains(target);
    const pane = viewer.closest<HTMLElement>('[data-workspace-pane]');
    const hasFocus = pane ? pane.dataset.paneFocused === 'true' : isInside;
    // Behind another tab it has no say.
    const isShown = viewer.checkVisibility();
    const isOwn = isInside || (ownParts && target instanceof Element && target.closest(ownParts));
    if (!isShown || !hasFocus || (!isOwn && isTextField(target))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    openFind();
  };
  window.addEventListener('keydown', listen, { capture: true });
  return () => window.removeEventListener('keydown', listen, { capture: true });
}
