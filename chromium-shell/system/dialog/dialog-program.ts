/** Started by the application for each dialog: shows it in a browser of its own and prints the answer. */
import { existsSync, mkdtempSync, rmSync, statfsSync } from 'node:fs';
import path from 'node:path';
import { json } from 'node:stream/consumers';
import { Chromium } from '../../browser/chromium.ts';
import { prepareProfile } from '../../browser/chromium-profile.ts';
import { DialogPlace } from './dialog-place.ts';
import { DialogWindow } from './dialog-window.ts';
import type { AskedQuestion } from './page/messages.ts';

export interface DialogOrder extends AskedQuestion {
  executable: string;
  profileFolder: string;
  /** Position among the open dialogs of the same kind. */
  number: number;
}

/** Initial sizes; messages adapt their height to the text. */
const SIZES = {
  message: '460,200',
  error: '460,200',
  open: '760,520',
  save: '760,520',
  notification: '360,96',
};

const LEAST_ROOM = 32 * 1024 ** 2;
/** A folder in memory, which Linux has. */
const MEMORY = '/dev/shm';

// Exits when the application is gone.
const parent = process.ppid;
setInterval(() => process.ppid !== parent && process.exit(), 250).unref();

const {
  executable,
  profileFolder: usualFolder,
  number,
  ...asked
} = (await json(process.stdin)) as DialogOrder;
const dialog = new DialogWindow(asked);
const { kind } = asked.question;
const place = await DialogPlace.find();
await (kind === 'notification' ? place?.inCorner(number - 1) : place?.beforeApplication());
const profileFolder = folderWithRoom(usualFolder);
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
if (profileFolder !== usualFolder) {
  await chromium.close();
  rmSync(profileFolder, { recursive: true, force: true });
}
process.stdout.write(JSON.stringify(answer), () => process.exit());

/** On a full disk browsers complain about their profile, just when people are asked whether to close without saving. */
function folderWithRoom(folder: string): string {
  const { bavail, bsize } = statfsSync(path.dirname(folder));
  if (bavail * bsize > LEAST_ROOM || !existsSync(MEMORY)) return folder;
  return mkdtempSync(path.join(MEMORY, 'torvan-dialog-'));
}
