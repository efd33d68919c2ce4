/** Run by the application for each dialog: asks in a window of its own browser and prints the answer. */
import { json } from 'node:stream/consumers';
import { Chromium } from '../../browser/chromium.ts';
import { prepareProfile } from '../../browser/chromium-profile.ts';
import type { DialogQuestion } from './dialog-question.ts';
import { showDialog } from './dialog-window.ts';

export interface DialogOrder {
  question: DialogQuestion;
  language: string;
  executable: string;
  profileFolder: string;
}

// Whoever asked does not wait any more.
const parent = process.ppid;
setInterval(() => process.ppid !== parent && process.exit(), 250).unref();

const { question, language, executable, profileFolder } = (await json(process.stdin)) as DialogOrder;
prepareProfile(profileFolder);
const size = question.kind === 'open' || question.kind === 'save' ? '760,520' : '460,200';
const chromium = await Chromium.start({
  executable,
  profileFolder,
  headless: false,
  opensWindow: true,
  switches: [`--window-size=${size}`, '--window-position=300,200'],
});
const answer = await showDialog(await chromium.openPage(), question, language);
process.stdout.write(JSON.stringify(answer), () => process.exit());
