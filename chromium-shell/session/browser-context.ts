import path from 'node:path';
import type { Protocol } from 'devtools-protocol';
import { deleteCookies } from '../browser/delete-cookies.ts';
import type { DevToolsSession } from '../browser/devtools-connection.ts';
import { type RunningBrowser, runningBrowser } from '../browser/running-browser.ts';
import { getShellFolder } from '../environment/folders.ts';
import type { SessionProfile } from './session-profile.ts';

/** Whose document stands in whose page, as Chromium knows them. */
export interface DocumentPlace {
  origin: string;
  embeddingOrigin: string;
}

/** The part of the browser that a session's pages live in, with cookies and storage of its own. */
export class BrowserContext {
  readonly browser: RunningBrowser;
  /** Undefined for the browser's own profile. */
  readonly id: string | undefined;
  /** Where files are until they are complete. */
  readonly downloadFolder = path.join(getShellFolder(), 'downloads');

  /** Without a profile it ends with the browser. */
  static async open(profile: SessionProfile | undefined): Promise<BrowserContext> {
    const browser = await runningBrowser(profile?.folder);
    const { devTools } = browser.chromium;
    const context = profile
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

  /** For the documents of one origin in those of another, or for all. Chromium obeys in order, as above. */
  setPermission(name: string, isGranted: boolean, asking?: DocumentPlace): void {
    const decision = {
      permission: { name },
      setting: isGranted ? 'granted' : 'denied',
      origin: asking?.embeddingOrigin,
      embeddedOrigin: asking?.origin,
      browserContextId: this.id,
    } as const;
    this.browser.chromium.devTools.send('Browser.setPermission', decision).catch(() => {});
  }

  resetPermissions(): void {
    const { devTools } = this.browser.chromium;
    devTools.send('Browser.resetPermissions', { browserContextId: this.id }).catch(() => {});
  }

  /** Of one origin, or of all by `*`. */
  async clearStorage(origin: string, storageTypes: string): Promise<void> {
    await this.#askAsPage((devTools) =>
      devTools.send('Storage.clearDataForOrigin', { origin, storageTypes }),
    );
  }

  /** Of what pages have fetched. */
  async clearCache(): Promise<void> {
    await this.#askAsPage((devTools) => devTools.send('Network.clearBrowserCache'));
  }

  /** Some things only a page can ask for, so one opens for that. */
  async #askAsPage(ask: (devTools: DevToolsSession) => Promise<unknown>): Promise<void> {
    const page = await this.browser.chromium.openPage(this.id);
    try {
      await page.resume();
      await ask(page.session);
    } finally {
      await page.close();
    }
  }
}
