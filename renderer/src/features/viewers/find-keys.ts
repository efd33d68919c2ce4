import { isCommandKey, isTextField } from '#renderer/shared/keyboard/keys.ts';

/**
 * Handles Ctrl+F and ⌘F before the rest of the page if they are meant for this viewer: its pane is focused, and
 * no text field elsewhere is. `ownParts` selects elements outside that belong to it. Returns a function that stops it.
 */
export function listenToFindKeys(viewer: HTMLElement, openFind: () => void, ownParts?: string): () => void {
  const listen = (event: KeyboardEvent) => {
    const { target } = event;
    if (!isCommandKey(event, 'KeyF')) return;
    const isInside = target instanceof Node && viewer.contains(target);
    const pane = viewer.closest<HTMLElement>('[data-workspace-pane]');
    const hasFocus = pane ? pane.dataset.paneFocused === 'true' : isInside;
    // Ignored while the viewer is behind another tab.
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
