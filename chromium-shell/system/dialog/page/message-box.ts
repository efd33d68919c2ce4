import type { DialogAnswer, DialogQuestion } from '../dialog-question.ts';
import { element } from './element.ts';
import type { Texts } from './texts.ts';

const ICONS = { info: 'i', question: '?', warning: '!', error: '×', none: '' };

/** Shows a message with buttons; the default button has the focus. */
export function showMessageBox(
  question: DialogQuestion,
  texts: Texts,
  answer: (answer: DialogAnswer) => void,
): void {
  const isError = question.kind === 'error';
  const type = isError ? 'error' : (question.type ?? 'none');
  // The title of an error box is a heading; that of a message box is in the title bar.
  const [heading, detail] = isError
    ? [question.title, question.message]
    : [question.message, question.detail];
  const checkbox = element('input', { type: 'checkbox', checked: question.checkboxChecked ?? false });
  const labels = question.buttons.length > 0 ? question.buttons : [texts.ok];
  const buttons = labels.map((label) =>
    element('button', {
      type: 'button',
      textContent: label,
      onclick: () => answer({ button: label, checkboxChecked: checkbox.checked }),
    }),
  );
  const main = element('main', { className: 'message' });
  if (type !== 'none')
    main.append(element('span', { className: `icon ${type}`, ariaHidden: 'true' }, ICONS[type]));
  const text = element('div', {}, element('h1', { textContent: heading }));
  if (detail) text.append(element('p', { textContent: detail }));
  if (question.checkboxLabel) text.append(element('label', {}, checkbox, question.checkboxLabel));
  main.append(text);
  const footer = element('footer', {}, ...buttons);
  document.body.append(main, footer);
  const defaultButton = buttons[question.defaultId ?? 0] ?? buttons[0];
  defaultButton?.classList.add('default');
  defaultButton?.focus();
  // Fits the height to the text, with a scroll bar for very long ones.
  const frameHeight = outerHeight - innerHeight;
  const height = frameHeight + main.scrollHeight + footer.offsetHeight;
  resizeTo(outerWidth, Math.min(height, screen.availHeight * 0.8));
}
