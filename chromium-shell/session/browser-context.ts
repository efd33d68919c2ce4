import path from 'node:path';
import type { Protocol } from 'devtools-protocol';
import { deleteCookies } from '../browser/delete-cookies.ts';
import type { DevToolsSession } from '../browser/devtools-connection.ts';
import { isHeadless, type RunningBrowser, runningBrowser } from '../browser/running-browser.ts';
import { getShellFolder } from '../environment/folders.ts';
import type { SessionProfile } from './session-profile.ts';

/** For sessions that are not persistent and stay headless although there is a display. */
const HEADLESS_PROFILE = 'headless';

/** Those beside the default ones of the profiles. */
const separateContexts = new Set<string>();

/** A document and its page, with addresses in Chromium's form. */
export interface DocumentPlace {
  origin: string;
  embeddingOrigin: string;
}

/** A browser context: the cookies and storage that the pages of a session share. */
export class BrowserContext {
  readonly browser: RunningBrowser;
  /** Undefined for the default context of the profile. */
  readonly id: string | undefined;
  /** Incomplete downloads. */
  readonly downloadFolder = path.join(getShellFolder(), 'downloads');

  /** Without a profile the data is deleted when the browser closes. */
  static async open(profile: SessionProfile | undefined, staysHeadless: boolean): Promise<BrowserContext> {
    const browser = await (staysHeadless && !isHeadless()
      ? runningBrowser(profile ? profile.folder : HEADLESS_PROFILE, true)
      : runningBrowser(profile?.folder));
    const { devTools } = browser.chromium;
    const context = profile
      ? new BrowserContext(browser)
      : new BrowserContext(browser, (await devTools.send('Target.createBrowserContext')).browserContextId);
    if (context.id !== undefined) separateContexts.add(context.id);
    const downloads = {
      behavior: 'allowAndName',
      browserContextId: context.id,
      downloadPath: context.downloadFolder,
      eventsEnabled: true,
    } as const;
    // Not awaited, because Chromium processes commands in order. Fails only if the browser exits.
    devTools.send('Browser.setDownloadBehavior', downloads).catch(() => {});
    return context;
  }

  /** `follow` is called for each service worker and shared worker of the context, which starts only afterwards. */
  onWorker(follow: (worker: DevToolsSession, url: string) => Promise<void>): void {
    this.browser.chromium.on('worker', ({ session, browserContextId = '', url, prepare }) => {
      const isOwn =
        this.id === undefined ? !separateContexts.has(browserContextId) : this.id === browserContextId;
      if (isOwn) prepare(follow(session, url));
    });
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

  /** For documents of one origin embedded in another, or for all. Not awaited either. */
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

  /** `*` clears all origins. */
  async clearStorage(origin: string, storageTypes: string): Promise<void> {
    await this.#askAsPage((devTools) =>
      devTools.send('Storage.clearDataForOrigin', { origin, storageTypes }),
    );
  }

  /** The HTTP cache. */
  async clearCache(): Promise<void> {
    await this.#askAsPage((devTools) => devTools.send('Network.clearBrowserCache'));
  }

  /** Some commands need a page, so a temporary one is opened. */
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
