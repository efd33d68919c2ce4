import { element } from './element.ts';
import type { Texts } from './texts.ts';

interface BriefQuestion {
  text: string;
  /** Label of the button that agrees. */
  confirm: string;
  /** Without it nothing is to be written. */
  value?: string;
}

/** Asks above the dialog; answers with what was written, or undefined if the person goes back. */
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
  // Escape ends this question alone.
  dialog.addEventListener('keydown', (event) => event.stopPropagation());
  dialog.showModal();
  // What cannot be undone is not done by a key that was held too long.
  if (value === undefined) cancel.focus();
  else input.select();
  const isAgreed = await agreed;
  dialog.remove();
  return isAgreed ? input.value.trim() : undefined;
}
