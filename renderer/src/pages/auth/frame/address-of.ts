import type { ChangeEvent } from 'react';

/** The e-mail address in a field, without the spaces that may be pasted along with it. */
export function addressOf({ target, nativeEvent }: ChangeEvent<HTMLInputElement>): string {
  const { inputType } = nativeEvent as InputEvent;
  return inputType === 'insertFromPaste' ? target.value.trim() : target.value;
}
