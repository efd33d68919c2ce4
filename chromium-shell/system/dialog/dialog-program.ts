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
}

// Whoever asked does not wait any more.
const parent = process.ppid;
setInterval(() => process.ppid !== parent && process.exit(), 250).unref();

const { executable, profileFolder, ...asked } = (await json(process.stdin)) as DialogOrder;
const dialog = new DialogWindow(asked);
const choosesFile = asked.question.kind === 'open' || asked.question.kind === 'save';
const size = choosesFile ? { width: 760, height: 520 } : { width: 460, height: 200 };
const place = await DialogPlace.find();
const { x, y } = (await place?.position(size)) ?? { x: 0, y: 0 };
place?.receiveWindow();
prepareProfile(profileFolder);
const chromium = await Chromium.start({
  executable,
  profileFolder,
  headless: false,
  opensWindow: true,
  switches: [`--window-size=${size.width},${size.height}`, `--window-position=${x},${y}`],
});
const page = await chromium.openPage();
place?.onApplicationFocus(() => void page.session.send('Page.bringToFront').catch(() => {}));
const answer = await dialog.show(page);
process.stdout.write(JSON.stringify(answer), () => process.exit());
