import { isCommandKey, isTextField } from './keys.ts';

const AREAS = '[role="dialog"], [role="tabpanel"], main, aside, nav';
/** Marks what people mean by "all" in an area that also has a frame of its own, such as a document below its path. */
const CONTENT = '[data-area-content]';

/** Ctrl+A and ⌘A select only the part of the page with the focus or the last click, such as a document or a dialog. */
export function selectAllWithinArea(): () => void {
  const select = (event: KeyboardEvent) => {
    const { target, defaultPrevented } = event;
    if (defaultPrevented || !isCommandKey(event, 'KeyA') || isTextField(target)) return;
    const selection = getSelection();
    // After a click on text nothing has the focus, but the selection shows where it was.
    const start = target === document.body ? selection?.anchorNode : target;
    const element = start instanceof Element ? start : start instanceof Node ? start.parentElement : null;
    const area = element?.closest(AREAS);
    if (!area) return;
    event.preventDefault();
    selection?.selectAllChildren(area.querySelector(CONTENT) ?? area);
  };
  window.addEventListener('keydown', select);
  return () => window.removeEventListener('keydown', select);
}
