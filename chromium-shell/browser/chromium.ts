import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { DevToolsConnection, type DevToolsSession } from './devtools-connection.ts';
import { headlessScreen } from './headless-screen.ts';
import { Page } from './page.ts';
import { passToBrowser } from './pass-to-browser.ts';

/**
 * A busy machine needs a while to write the pages' data, of which the last minute is lost if the browser is killed.
 * Nobody waits for it: the windows have gone by then.
 */
const CLOSE_TIME_LIMIT_MS = 45_000;
/** While another browser is still closing the profile, and otherwise. */
const START_ATTEMPTS = { inUse: 30, failed: 3 };
/** Of a browser that finds its profile in use: it passes its arguments on, or gives up. */
const PROFILE_IN_USE = [0, 21];

/** Features that cost an additional process or page per window. */
const UNUSED_FEATURES = ['SpareRendererForSitePerProcess', 'WebUIOmniboxAimPopup', 'WebUIOmniboxPopup'];

const SWITCHES = [
  // Lets pages close windows that they did not open.
  '--blink-settings=allowScriptsToCloseWindows=true',
  // Hides the address bar and disables the keys for new tabs.
  '--force-app-mode',
  // The print preview does not work in windows without an address bar.
  '--disable-print-preview',
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  // Pages block while the main process shows a dialog, which may take long.
  '--disable-hang-monitor',
  `--disable-features=${UNUSED_FEATURES}`,
  '--disable-popup-blocking',
  // On the thread that receives scripts over HTTP, Chromium compiles modules anew at every start. Scripts of custom
  // schemes don't pass that thread, so that Electron uses what it compiled before.
  '--enable-features=BackgroundResourceFetch:background-script-response-processor/false',
  '--disable-search-engine-choice-screen',
  // Keeps frames in the process of their page, so that one DevTools session covers all of them.
  '--disable-site-isolation-trials',
  '--disable-sync',
  '--password-store=basic',
  '--use-mock-keychain',
];

interface ChromiumOptions {
  executable: string;
  profileFolder: string;
  headless: boolean;
  /** On a display, opening the first window together with the browser is faster. */
  opensWindow?: boolean;
  switches: readonly string[];
}

/** A service worker or shared worker, which stands still until all that was promised to `prepare` is done. */
interface StartedWorker {
  session: DevToolsSession;
  browserContextId: string | undefined;
  url: string;
  prepare(work: Promise<unknown>): void;
}

interface ChromiumEvents {
  failed: [];
  worker: [worker: StartedWorker];
}

/** A running Chromium. It exits when its pipes close, so it never outlives this process. */
export class Chromium extends EventEmitter<ChromiumEvents> {
  readonly #options: ChromiumOptions;
  readonly #process: ChildProcess;
  readonly #connection: DevToolsConnection;
  readonly #pages = new Map<string, Page>();
  readonly #awaitedPages = new Map<string, PromiseWithResolvers<Page>>();
  /** Opened in advance, hidden from the user. */
  #firstPage: Promise<Page> | undefined;
  #createdPages = 0;
  #isClosing = false;

  /** Waits until no other browser uses the profile. */
  static async start(options: ChromiumOptions): Promise<Chromium> {
    for (let attempt = 1; ; attempt += 1) {
      const chromium = new Chromium(options);
      const complaint = await chromium.#begin();
      if (complaint === undefined) return chromium;
      const reason = PROFILE_IN_USE.includes(await chromium.#exitCode()) ? 'inUse' : 'failed';
      if (attempt >= START_ATTEMPTS[reason]) throw new Error(`Chromium did not start: ${complaint}`);
      await sleep(100);
    }
  }

  private constructor(options: ChromiumOptions) {
    super();
    this.#options = options;
    const first = options.opensWindow ? this.#awaitPage() : undefined;
    this.#firstPage = first?.page;
    this.#process = this.#spawn(
      [...SWITCHES, first ? `--app=${first.url}` : '--no-startup-window', ...options.switches],
      ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    );
    const [, , , output, input] = this.#process.stdio;
    this.#connection = new DevToolsConnection(output as Writable, input as Readable);
    this.#process.once('exit', () => {
      for (const { reject } of this.#awaitedPages.values()) reject(new Error('The browser has closed'));
      if (!this.#isClosing) this.emit('failed');
    });
    this.devTools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      if (targetInfo.type !== 'page') void this.#receiveWorker(sessionId, targetInfo);
      else this.#receivePage(sessionId, targetInfo);
    });
    this.devTools.on('Fetch.requestPaused', ({ requestId, frameId }) => {
      const decision = this.#pages.get(frameId)?.isRefused
        ? this.devTools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : this.devTools.send('Fetch.continueRequest', { requestId });
      decision.catch(() => {});
    });
    this.devTools.on('Target.detachedFromTarget', ({ sessionId, targetId = '' }) => {
      this.#connection.forget(sessionId);
      const page = this.#pages.get(targetId);
      if (page?.session.id !== sessionId) return;
      this.#pages.delete(targetId);
      page.emit('closed');
    });
  }

  get devTools(): DevToolsSession {
    return this.#connection.browser;
  }

  /** Opens the first page before anybody asks for it, where nobody sees that. */
  prepareFirstPage(): void {
    if (!this.#options.headless) return;
    this.#firstPage = this.#createPage();
    // The browser may exit before anybody wants it.
    this.#firstPage.catch(() => {});
  }

  /** Opens an empty page in a new window. */
  openPage(browserContextId?: string): Promise<Page> {
    if (browserContextId) return this.#createPage(browserContextId);
    const page = this.#firstPage ?? this.#createPage();
    this.#firstPage = undefined;
    return page;
  }

  /** Opens another DevTools session with a page. */
  async attach({ targetId }: Page): Promise<DevToolsSession> {
    const { sessionId } = await this.devTools.send('Target.attachToTarget', { targetId, flatten: true });
    return this.#connection.session(sessionId);
  }

  /** A session that Chromium has opened by itself, such as that of a frame in a process of its own. */
  session(id: string): DevToolsSession {
    return this.#connection.session(id);
  }

  /** Closes the browser normally, so that it saves its cookies. */
  async close(): Promise<void> {
    this.#isClosing = true;
    const timer = setTimeout(() => this.#process.kill('SIGKILL'), CLOSE_TIME_LIMIT_MS);
    this.devTools.send('Browser.close').catch(() => {});
    await this.#exitCode();
    clearTimeout(timer);
  }

  /** Waits until the process has exited; -1 if it was killed. */
  async #exitCode(): Promise<number> {
    const { exitCode, signalCode } = this.#process;
    if (exitCode === null && signalCode === null) await once(this.#process, 'exit');
    return this.#process.exitCode ?? -1;
  }

  async #createPage(browserContextId?: string): Promise<Page> {
    const hasTabs = this.#options.headless || browserContextId !== undefined;
    const { url, page } = this.#awaitPage(hasTabs);
    if (hasTabs) await this.devTools.send('Target.createTarget', { url, newWindow: true, browserContextId });
    // Windows without tabs and address bar can only be opened by a second launch.
    else await this.#launchAgain([`--app=${url}`]);
    return page;
  }

  #awaitPage(hasTabs = false): { url: string; page: Promise<Page> } {
    this.#createdPages += 1;
    // The number identifies pages that are opened at the same time.
    const url = hasTabs ? `about:blank#${this.#createdPages}` : `data:text/html;${this.#createdPages},`;
    const awaited = Promise.withResolvers<Page>();
    // The browser may exit before anybody waits for it.
    awaited.promise.catch(() => {});
    this.#awaitedPages.set(url, awaited);
    return { url, page: awaited.promise };
  }

  /** The error output of the browser if it exits instead of starting; otherwise undefined. */
  async #begin(): Promise<string | undefined> {
    let complaint = '';
    this.#process.stderr?.setEncoding('utf8').on('data', (text: string) => {
      complaint = (complaint + text).slice(-2000);
    });
    // Holds all requests of a page until the application has decided whether it may open.
    this.devTools.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }).catch(() => {});
    const notFound = once(this.#process, 'error').then(([{ message }]) => {
      throw new Error(`Chromium did not start: ${message}`);
    });
    notFound.catch(() => {});
    const connected = this.devTools
      .send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }, { type: 'service_worker' }, { type: 'shared_worker' }],
      })
      .then(
        () => undefined,
        () => complaint,
      );
    return Promise.race([connected, notFound]);
  }

  async #receiveWorker(
    sessionId: string,
    { browserContextId, url }: Protocol.Target.TargetInfo,
  ): Promise<void> {
    const session = this.#connection.session(sessionId);
    const preparing: Promise<unknown>[] = [];
    this.emit('worker', {
      session,
      browserContextId,
      url,
      prepare: (work) => void preparing.push(work),
    });
    await Promise.allSettled(preparing);
    await session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  }

  #receivePage(sessionId: string, targetInfo: Protocol.Target.TargetInfo): void {
    // The result of `attach`.
    if (this.#pages.has(targetInfo.targetId)) return;
    if (targetInfo.url.startsWith('devtools:')) {
      // DevTools windows of the user only need to be resumed.
      this.#connection
        .session(sessionId)
        .send('Runtime.runIfWaitingForDebugger')
        .catch(() => {});
      return;
    }
    const page = new Page(targetInfo, this.#connection.session(sessionId), this.devTools);
    this.#pages.set(page.targetId, page);
    // Chromium does not name the opener for links opened with a modifier key or the middle button.
    const opener =
      this.#pages.get(targetInfo.openerId ?? '') ??
      [...this.#pages.values()].find((each) => each.wantsWindow);
    const welcome = this.#awaitedPages.get(page.initialUrl);
    this.#awaitedPages.delete(page.initialUrl);
    if (welcome) welcome.resolve(page);
    else if (opener) opener.receivePopup(page);
    // Opened by the user through the browser itself, not by the application.
    else void page.refuse();
  }

  async #launchAgain(args: readonly string[]): Promise<void> {
    if (await passToBrowser(this.#options.profileFolder, [...this.#mode, ...args])) return;
    if (!this.#isClosing) this.#spawn(args, 'ignore').once('error', () => {});
  }

  /** The switches of every launch. */
  get #mode(): string[] {
    const { profileFolder, headless } = this.#options;
    return [
      `--user-data-dir=${profileFolder}`,
      // Hides the warning about unsupported switches.
      '--test-type',
      ...(headless ? ['--headless', `--screen-info={${headlessScreen.width}x${headlessScreen.height}}`] : []),
      // Wayland lets no program say where its windows stand and which comes to the front; its X server does.
      ...(process.env.DISPLAY && !headless ? ['--ozone-platform=x11'] : []),
      // The sandbox of Chromium does not run as root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ];
  }

  #spawn(args: readonly string[], stdio: 'ignore' | ('ignore' | 'pipe')[]): ChildProcess {
    // A process group of its own: Ctrl+C only reaches the application, which then closes the browser.
    return spawn(this.#options.executable, [...this.#mode, ...args], { stdio, detached: true });
  }
}
