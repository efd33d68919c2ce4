import type { DevToolsSession } from '../browser/devtools-connection.ts';

const WORD_AT_CARET = `(isSelected) => {
  const field = document.activeElement;
  const selection = getSelection();
  const isPlain = typeof field?.selectionStart === 'number';
  const text = (isPlain ? field.value : selection.focusNode?.data) ?? '';
  const caret = isPlain ? field.selectionStart : selection.focusOffset;
  const start = caret - /[\\p{L}'’]*$/u.exec(text.slice(0, caret))[0].length;
  const end = caret + /^[\\p{L}'’]*/u.exec(text.slice(caret))[0].length;
  if (isSelected && isPlain) field.setSelectionRange(start, end);
  if (isSelected && !isPlain) selection.setBaseAndExtent(selection.focusNode, start, selection.focusNode, end);
  return field?.spellcheck ? text.slice(start, end) : '';
}`;

/** The word in a field that has just been clicked. Empty where the page wants no spell checking. */
export async function wordAtCaret(session: DevToolsSession, isSelected = false): Promise<string> {
  const expression = `(${WORD_AT_CARET})(${isSelected})`;
  const { result } = await session.send('Runtime.evaluate', { expression, returnByValue: true });
  return String(result.value ?? '');
}
