const TEXT_FIELDS = 'input, textarea, [contenteditable]:not([contenteditable="false"]), [role="textbox"]';

/**
 * Whether an event is Ctrl or ⌘ with this key and no other modifier. `wanted` is a `code`, the position of the key, since
 * its letter is another one with Korean input.
 */
export function isCommandKey(event: KeyboardEvent, wanted: string): boolean {
  const { code, ctrlKey, metaKey, altKey, shiftKey } = event;
  return code === wanted && (ctrlKey || metaKey) && !altKey && !shiftKey;
}

/** Whether the target is a text field or within one. */
export function isTextField(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(TEXT_FIELDS) !== null;
}
