import type { DialogAnswer } from '../dialog-question.ts';
import { ask } from './ask.ts';
import { showFileDialog } from './file-dialog.ts';
import { showMessageBox } from './message-box.ts';
import { showNotification } from './notification.ts';
import { textsOf } from './texts.ts';

const start = await ask('start', null);
const { question, language, applicationName } = start;
const answer = (content: DialogAnswer) => void ask('answer', content);
document.documentElement.lang = language;
document.title = (question.kind !== 'error' && question.title) || applicationName;
addEventListener('keydown', (event) => {
  if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing) answer({});
});
const texts = textsOf(language);
switch (question.kind) {
  case 'message':
  case 'error':
    showMessageBox(question, texts, answer);
    break;
  case 'notification':
    showNotification(question, texts, answer);
    break;
  default:
    showFileDialog(start, texts, answer);
}
