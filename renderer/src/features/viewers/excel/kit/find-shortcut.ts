import { FIND_DIALOG_CLASS } from './find-dialog.ts';

const TEXT_FIELDS = 'input, textarea, [contenteditable]:not([contenteditable="false"]), [role="textbox"]';

/** Opens the find dialog by the usual keys, in the focused pane only, before anyone else hears of them. */
export function bindFindShortcut(viewer: HTMLElement, openFindDialog: () => void): Disposable {
  const listening = new AbortController();
  window.addEventListener(
    'keydown',
    (event) => {
      if (!isFindChord(event) || !isMeant(viewer, event.target)) return;
      event.stopImmediatePropagation();
      event.preventDefault();
      openFindDialog();
    },
    { capture: true, signal: listening.signal },
  );
  return { [Symbol.dispose]: () => listening.abort() };
}

/** By its place on the keyboard: with Korean input on, the same key gives another letter. */
function isFindChord({ code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  return code === 'KeyF' && (ctrlKey || metaKey) && !altKey && !shiftKey;
}

function isMeant(viewer: HTMLElement, target: EventTarget | null): boolean {
  const { width, height } = viewer.getBoundingClientRect();
  if (width === 0 || height === 0 || !viewer.checkVisibility()) return false;
  const isInside = target instanceof Node && viewer.contains(target);
  const pane = viewer.closest<HTMLElement>('[data-workspace-pane]');
  if (pane ? pane.dataset.paneFocused !== 'true' : !isInside) return false;
  const isElsewhere = !isInside && target instanceof Element && !target.closest(`.${FIND_DIALOG_CLASS}`);
  return !(isElsewhere && target.closest(TEXT_FIELDS));
}
