import { element } from './element.ts';
import type { Texts } from './texts.ts';

interface BriefQuestion {
  text: string;
  /** Label of the confirming button. */
  confirm: string;
  /** Initial text; without it there is no text field. */
  value?: string;
}

/** Shows a question above the dialog; answers the entered text, or undefined if cancelled. */
export async function askBriefly(
  { text, confirm, value }: BriefQuestion,
  texts: Texts,
): Promise<string | undefined> {
  const input = element('input', { value: value ?? '', required: true, spellcheck: false });
  const cancel = element('button', { type: 'button', textContent: texts.cancel });
  const agree = element('button', { className: 'default', textContent: confirm });
  const form = element('form', { method: 'dialog' }, element('label', {}, text));
  if (value !== undefined) form.firstElementChild?.append(input);
  form.append(element('footer', {}, cancel, agree));
  const dialog = element('dialog', {}, form);
  document.body.append(dialog);
  const closed = new Promise((resolve) => dialog.addEventListener('close', resolve));
  const agreed = new Promise<boolean>((resolve) => {
    form.addEventListener('submit', () => resolve(true));
    void closed.then(() => resolve(false));
  });
  cancel.addEventListener('click', () => dialog.close());
  // Escape only closes this question, not the dialog.
  dialog.addEventListener('keydown', (event) => event.stopPropagation());
  dialog.showModal();
  // Holding Enter down must not confirm something that can't be undone.
  if (value === undefined) cancel.focus();
  else input.select();
  const isAgreed = await agreed;
  dialog.remove();
  return isAgreed ? input.value.trim() : undefined;
}
