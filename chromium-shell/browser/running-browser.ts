import { EventEmitter } from 'node:events';
import path from 'node:path';
import { commandLine } from '../environment/command-line.ts';
import { getShellFolder } from '../environment/folders.ts';
import { Chromium } from './chromium.ts';
import { prepareProfile, untilProfileIsFree } from './chromium-profile.ts';
import { deleteCookies } from './delete-cookies.ts';
import { findChromium } from './find-chromium.ts';
import { PageServer } from './page-server.ts';
import { noteUserAgent } from './user-agent.ts';

export interface RunningBrowser {
  chromium: Chromium;
  pageServer: PageServer;
}

/** Switches that are passed on to Chromium. */
const FORWARDED_SWITCHES = [
  'remote-debugging-port',
  'lang',
  'force-device-scale-factor',
  'proxy-server',
  'ignore-certificate-errors-spki-list',
];

/** The default profile, in the shell's folder. */
const MAIN_PROFILE = 'profile';

const running = new Map<string, Promise<RunningBrowser>>();

/** Emits when a browser fails to start or exits unexpectedly. */
export const browserTrouble = new EventEmitter<{ failed: [reason: string] }>();

/** The browser of a profile; starts it if necessary. */
export function runningBrowser(profile = MAIN_PROFILE, headless = isHeadless()): Promise<RunningBrowser> {
  const browser = running.get(profile) ?? startBrowser(path.join(getShellFolder(), profile), headless);
  running.set(profile, browser);
  return browser;
}

export async function closeBrowsers(): Promise<void> {
  const closing = [...running.values()];
  running.clear();
  await Promise.all(
    closing.map(async (starting) => {
      const browser = await starting.catch(() => undefined);
      await browser?.chromium.close();
      browser?.pageServer.close();
    }),
  );
}

export function isHeadless(): boolean {
  if (process.env.TORVAN_HEADLESS === '1') return true;
  return process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;
}

async function startBrowser(profileFolder: string, headless: boolean): Promise<RunningBrowser> {
  try {
    const executable = findChromium();
    if (!executable)
      throw new Error('No Chromium, Chrome or Edge found. Install one, or name it in TORVAN_CHROMIUM.');
    const pageServer = await PageServer.start();
    await untilProfileIsFree(profileFolder);
    prepareProfile(profileFolder);
    const forwarded = FORWARDED_SWITCHES.filter((name) => commandLine.hasSwitch(name));
    const chromium = await Chromium.start({
      executable,
      profileFolder,
      headless,
      switches: [
        pageServer.chromiumSwitch,
        ...forwarded.map((name) => `--${name}=${commandLine.getSwitchValue(name)}`),
        ...commandLine.appended,
      ],
    });
    chromium.once('failed', () => browserTrouble.emit('failed', 'Chromium has ended unexpectedly.'));
    const preparing = Promise.all([
      chromium.devTools.send('Browser.getVersion').then(({ userAgent }) => noteUserAgent(userAgent)),
      // Session cookies should end with the process, but the profile keeps them.
      deleteCookies(chromium.devTools, (cookie) => cookie.session),
    ]);
    // Keeps Chromium busy for a while, so it comes after what others wait for.
    chromium.prepareFirstPage();
    await preparing;
    return { chromium, pageServer };
  } catch (error) {
    browserTrouble.emit('failed', (error as Error).message);
    throw error;
  }
}
