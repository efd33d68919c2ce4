/** Run by the application for each dialog: asks in a window of its own browser and prints the answer. */
import { json } from 'node:stream/consumers';
import { Chromium } from '../../browser/chromium.ts';
import { prepareProfile } from '../../browser/chromium-profile.ts';
import { DialogPlace } from './dialog-place.ts';
import { DialogWindow } from './dialog-window.ts';
import type { AskedQuestion } from './page/messages.ts';

export interface DialogOrder extends AskedQuestion {
  executable: string;
  profileFolder: string;
  /** Among those of its kind that are open. */
  number: number;
}

/** Messages then take the height that their text needs. */
const SIZES = {
  message: '460,200',
  error: '460,200',
  open: '760,520',
  save: '760,520',
  notification: '360,96',
};

// Whoever asked does not wait any more.
const parent = process.ppid;
setInterval(() => process.ppid !== parent && process.exit(), 250).unref();

const { executable, profileFolder, number, ...asked } = (await json(process.stdin)) as DialogOrder;
const dialog = new DialogWindow(asked);
const { kind } = asked.question;
const place = await DialogPlace.find();
await (kind === 'notification' ? place?.inCorner(number - 1) : place?.beforeApplication());
prepareProfile(profileFolder);
const chromium = await Chromium.start({
  executable,
  profileFolder,
  headless: false,
  opensWindow: true,
  switches: [`--window-size=${SIZES[kind]}`],
});
const page = await chromium.openPage();
if (kind !== 'notification')
  place?.onApplicationFocus(() => void page.session.send('Page.bringToFront').catch(() => {}));
const answer = await dialog.show(page);
process.stdout.write(JSON.stringify(answer), () => process.exit());
