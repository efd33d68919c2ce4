import path from 'node:path';
import { commandLine } from '../environment/command-line.ts';
import { getShellFolder } from '../environment/folders.ts';
import { Chromium } from './chromium.ts';
import { prepareProfile } from './chromium-profile.ts';
import { deleteCookies } from './delete-cookies.ts';
import { findChromium } from './find-chromium.ts';
import { PageServer } from './page-server.ts';

export interface RunningBrowser {
  chromium: Chromium;
  pageServer: PageServer;
}

/** Switches of the application's own command line that are meant for Chromium. */
const FORWARDED_SWITCHES = ['remote-debugging-port', 'lang', 'force-device-scale-factor', 'proxy-server'];

let running: Promise<RunningBrowser> | undefined;

/** The one browser of this process; the first call starts it. */
export function runningBrowser(): Promise<RunningBrowser> {
  running ??= startBrowser();
  return running;
}

export async function closeBrowser(): Promise<void> {
  const closing = running;
  running = undefined;
  const browser = await closing?.catch(() => undefined);
  await browser?.chromium.close();
  browser?.pageServer.close();
}

export function isHeadless(): boolean {
  if (process.env.TORVAN_HEADLESS === '1') return true;
  return process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;
}

async function startBrowser(): Promise<RunningBrowser> {
  const executable = findChromium();
  if (!executable)
    throw new Error('No Chromium, Chrome or Edge found. Install one, or name it in TORVAN_CHROMIUM.');
  const pageServer = await PageServer.start();
  const profileFolder = path.join(getShellFolder(), 'profile');
  prepareProfile(profileFolder);
  const forwarded = FORWARDED_SWITCHES.filter((name) => commandLine.hasSwitch(name));
  const chromium = await Chromium.start({
    executable,
    profileFolder,
    headless: isHeadless(),
    switches: [
      pageServer.chromiumSwitch,
      ...forwarded.map((name) => `--${name}=${commandLine.getSwitchValue(name)}`),
    ],
  });
  // Cookies without an expiry end with the process, but the profile keeps them for longer.
  await deleteCookies(chromium.devTools, (cookie) => cookie.session);
  return { chromium, pageServer };
}
