import type { DialogAnswer } from '../dialog-question.ts';
import { ask } from './ask.ts';
import { showFileDialog } from './file-dialog.ts';
import { showMessageBox } from './message-box.ts';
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
if (question.kind === 'message' || question.kind === 'error') showMessageBox(question, texts, answer);
else showFileDialog(start, texts, answer);
