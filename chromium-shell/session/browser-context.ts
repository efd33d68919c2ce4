import path from 'node:path';
import type { Protocol } from 'devtools-protocol';
import { deleteCookies } from '../browser/delete-cookies.ts';
import { type RunningBrowser, runningBrowser } from '../browser/running-browser.ts';
import { getShellFolder } from '../environment/folders.ts';

/** The part of the browser that a session's pages live in, with cookies and storage of its own. */
export class BrowserContext {
  readonly browser: RunningBrowser;
  /** Undefined for the browser's own profile, which alone outlives the process. */
  readonly id: string | undefined;
  /** Where files are until they are complete. */
  readonly downloadFolder = path.join(getShellFolder(), 'downloads');

  static async open(inProfile: boolean): Promise<BrowserContext> {
    const browser = await runningBrowser();
    const { devTools } = browser.chromium;
    const context = inProfile
      ? new BrowserContext(browser)
      : new BrowserContext(browser, (await devTools.send('Target.createBrowserContext')).browserContextId);
    const downloads = {
      behavior: 'allowAndName',
      browserContextId: context.id,
      downloadPath: context.downloadFolder,
      eventsEnabled: true,
    } as const;
    // Chromium obeys in order, so nobody has to wait for this. It fails only when the browser ends.
    devTools.send('Browser.setDownloadBehavior', downloads).catch(() => {});
    return context;
  }

  private constructor(browser: RunningBrowser, id?: string) {
    this.browser = browser;
    this.id = id;
  }

  async cookies(): Promise<Protocol.Network.Cookie[]> {
    const { cookies } = await this.browser.chromium.devTools.send('Storage.getCookies', {
      browserContextId: this.id,
    });
    return cookies;
  }

  async setCookies(cookies: Protocol.Network.CookieParam[]): Promise<void> {
    await this.browser.chromium.devTools.send('Storage.setCookies', { cookies, browserContextId: this.id });
  }

  async deleteCookies(isDeleted: (cookie: Protocol.Network.Cookie) => boolean): Promise<void> {
    await deleteCookies(this.browser.chromium.devTools, isDeleted, this.id);
  }

  async clearCookies(): Promise<void> {
    await this.browser.chromium.devTools.send('Storage.clearCookies', { browserContextId: this.id });
  }

  /** Chromium obeys in order, as above. */
  setPermission(permission: Protocol.Browser.PermissionDescriptor, isGranted: boolean): void {
    const setting = isGranted ? 'granted' : 'denied';
    const decision = { permission, setting, browserContextId: this.id } as const;
    this.browser.chromium.devTools.send('Browser.setPermission', decision).catch(() => {});
  }

  /** Of one origin, or of all by `*`. Only a page can ask for it, so one opens for that. */
  async clearStorage(origin: string, storageTypes: string): Promise<void> {
    const page = await this.browser.chromium.openPage(this.id);
    await page.resume();
    await page.session.send('Storage.clearDataForOrigin', { origin, storageTypes });
    await page.close();
  }
}
