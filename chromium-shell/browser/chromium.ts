import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { DevToolsConnection, type DevToolsSession } from './devtools-connection.ts';
import { headlessScreen } from './headless-screen.ts';
import { Page } from './page.ts';

/** For one that hangs: a busy machine needs a while to write down what its pages keep. */
const CLOSE_TIME_LIMIT_MS = 15_000;
const START_ATTEMPTS = 30;

/** Each costs a process or a page of the browser's own for every window, and nothing here needs them. */
const UNUSED_FEATURES = ['SpareRendererForSitePerProcess', 'WebUIOmniboxAimPopup', 'WebUIOmniboxPopup'];

const SWITCHES = [
  // Every page may close its own window.
  '--blink-settings=allowScriptsToCloseWindows=true',
  // No address above the page, no new tabs by their keys.
  '--force-app-mode',
  // Printing would wait for a preview that windows without an address cannot show.
  '--disable-print-preview',
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  // While a dialog keeps the main process, a page may wait for it as long as the person takes.
  '--disable-hang-monitor',
  `--disable-features=${UNUSED_FEATURES}`,
  '--disable-popup-blocking',
  '--disable-search-engine-choice-screen',
  // A page's frames live in its process, so that its session hears of all of them.
  '--disable-site-isolation-trials',
  '--disable-sync',
  '--password-store=basic',
  '--use-mock-keychain',
];

interface ChromiumOptions {
  executable: string;
  profileFolder: string;
  headless: boolean;
  /** On a display a first window can come with the browser, sooner than a further one. */
  opensWindow?: boolean;
  switches: readonly string[];
}

/** One running Chromium. However this process ends, Chromium does too, since its pipes close then. */
export class Chromium extends EventEmitter<{ failed: [] }> {
  readonly #options: ChromiumOptions;
  readonly #process: ChildProcess;
  readonly #connection: DevToolsConnection;
  readonly #pages = new Map<string, Page>();
  readonly #awaitedPages = new Map<string, (page: Page) => void>();
  /** Opened before it is asked for, where nobody sees it wait. */
  #firstPage: Promise<Page> | undefined;
  #createdPages = 0;
  #isClosing = false;

  /** Waits while a browser that is still ending holds the profile. */
  static async start(options: ChromiumOptions): Promise<Chromium> {
    for (let attempt = 1; ; attempt += 1) {
      const chromium = new Chromium(options);
      const complaint = await chromium.#begin();
      if (complaint === undefined) {
        if (options.headless) chromium.#firstPage = chromium.#createPage();
        return chromium;
      }
      if (attempt === START_ATTEMPTS) throw new Error(`Chromium did not start: ${complaint}`);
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
      if (!this.#isClosing) this.emit('failed');
    });
    this.devTools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) =>
      this.#receivePage(sessionId, targetInfo),
    );
    this.devTools.on('Fetch.requestPaused', ({ requestId, frameId }) => {
      const decision = this.#pages.get(frameId)?.isRefused
        ? this.devTools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : this.devTools.send('Fetch.continueRequest', { requestId });
      decision.catch(() => {});
    });
    this.devTools.on('Target.detachedFromTarget', ({ sessionId, targetId = '' }) => {
      this.#connection.forget(sessionId);
      this.#pages.get(targetId)?.emit('closed');
      this.#pages.delete(targetId);
    });
  }

  get devTools(): DevToolsSession {
    return this.#connection.browser;
  }

  /** Opens an empty page in a window of its own. */
  openPage(browserContextId?: string): Promise<Page> {
    if (browserContextId) return this.#createPage(browserContextId);
    const page = this.#firstPage ?? this.#createPage();
    this.#firstPage = undefined;
    return page;
  }

  /** Lets the browser write down its cookies before it ends. */
  async close(): Promise<void> {
    this.#isClosing = true;
    if (this.#process.exitCode !== null || this.#process.signalCode !== null) return;
    const timer = setTimeout(() => this.#process.kill('SIGKILL'), CLOSE_TIME_LIMIT_MS);
    this.devTools.send('Browser.close').catch(() => {});
    await once(this.#process, 'exit');
    clearTimeout(timer);
  }

  async #createPage(browserContextId?: string): Promise<Page> {
    const hasTabs = this.#options.headless || browserContextId !== undefined;
    const { url, page } = this.#awaitPage(hasTabs);
    if (hasTabs) await this.devTools.send('Target.createTarget', { url, newWindow: true, browserContextId });
    // Only a second launch opens windows without tabs and address bar; it hands over to the running browser.
    else this.#spawn([`--app=${url}`], 'ignore').once('error', () => {});
    return page;
  }

  #awaitPage(hasTabs = false): { url: string; page: Promise<Page> } {
    this.#createdPages += 1;
    // The number tells pages apart that open at the same time.
    const url = hasTabs ? `about:blank#${this.#createdPages}` : `data:text/html;${this.#createdPages},`;
    const { promise, resolve } = Promise.withResolvers<Page>();
    this.#awaitedPages.set(url, resolve);
    return { url, page: promise };
  }

  /** Answers with the browser's complaint if it ends instead of starting. */
  async #begin(): Promise<string | undefined> {
    let complaint = '';
    this.#process.stderr?.setEncoding('utf8').on('data', (text: string) => {
      complaint = (complaint + text).slice(-2000);
    });
    // A page that the application refuses may have set out before this process learns of it.
    this.devTools.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }).catch(() => {});
    const notFound = new Promise<never>((_, reject) => this.#process.once('error', reject));
    const connected = this.devTools
      .send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }],
      })
      .then(
        () => undefined,
        () => complaint,
      );
    return Promise.race([connected, notFound]);
  }

  #receivePage(sessionId: string, targetInfo: Protocol.Target.TargetInfo): void {
    if (targetInfo.url.startsWith('devtools:')) {
      // The user's own tools, which need nothing but to begin.
      this.#connection
        .session(sessionId)
        .send('Runtime.runIfWaitingForDebugger')
        .catch(() => {});
      return;
    }
    const page = new Page(targetInfo, this.#connection.session(sessionId), this.devTools);
    this.#pages.set(page.targetId, page);
    // Chromium does not tell which page had a link that was pressed with a key or the middle button.
    const opener =
      this.#pages.get(targetInfo.openerId ?? '') ??
      [...this.#pages.values()].find((each) => each.wantsWindow);
    const welcome = this.#awaitedPages.get(page.initialUrl);
    this.#awaitedPages.delete(page.initialUrl);
    if (welcome) welcome(page);
    else if (opener) opener.receivePopup(page);
    // A window that the user opened by the browser's own means belongs to no application.
    else void page.refuse();
  }

  #spawn(args: readonly string[], stdio: 'ignore' | ('ignore' | 'pipe')[]): ChildProcess {
    const { executable, profileFolder, headless } = this.#options;
    const mode = [
      `--user-data-dir=${profileFolder}`,
      // Keeps the browser from remarking on unusual switches above the page.
      '--test-type',
      ...(headless ? ['--headless', `--screen-info={${headlessScreen.width}x${headlessScreen.height}}`] : []),
      // Chromium's own sandbox refuses to run as root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ];
    // In a process group of its own, so that Ctrl+C reaches the application alone, which then ends the browser.
    return spawn(executable, [...mode, ...args], { stdio, detached: true });
  }
}
