import type { ChangeEvent } from 'react';

/** The address in a field as it was typed; one that is pasted leaves behind the blanks that came along. */
export function addressOf({ target, nativeEvent }: ChangeEvent<HTMLInputElement>): string {
  const { inputType } = nativeEvent as InputEvent;
  return inputType === 'insertFromPaste' ? target.value.trim() : target.value;
}
