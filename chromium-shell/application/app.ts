import { EventEmitter } from 'node:events';
import type { JumpListCategory, JumpListSettings, RelaunchOptions } from 'electron';
import { browserTrouble, closeBrowsers, runningBrowser } from '../browser/running-browser.ts';
import { announce } from '../environment/announce.ts';
import { commandLine } from '../environment/command-line.ts';
import { type FolderName, getFolder, getShellFolder, setFolder } from '../environment/folders.ts';
import { programInfo } from '../environment/program-info.ts';
import { readiness, requireReady } from '../environment/readiness.ts';
import type { WebContents } from '../pages/web-contents.ts';
import { type NativeImage, nativeImage } from '../system/native-image.ts';
import { measureScreen } from '../system/screen.ts';
import { type BrowserWindow, windowList } from '../windows/browser-window.ts';
import { InstanceLock } from './instance-lock.ts';
import { relaunch } from './relaunch.ts';

const SIGNAL_REPEAT_MS = 1000;

type Phase = 'running' | 'quitting' | 'exiting';

class App extends EventEmitter {
  readonly isPackaged = false;
  readonly commandLine = commandLine;
  /** Exists on macOS only. */
  readonly dock = undefined;
  name = programInfo.name;

  readonly #ready = Promise.withResolvers<void>();
  #phase: Phase = 'running';
  #lock = new InstanceLock(getShellFolder());
  #relaunchOptions: RelaunchOptions | undefined;
  #signalledAt: number | undefined;

  constructor() {
    super();
    windowList.on('created', (window) => this.#onWindowCreated(window));
    windowList.on('focus', (window) => announce(this, 'browser-window-focus', {}, window));
    windowList.on('blur', (window) => announce(this, 'browser-window-blur', {}, window));
    windowList.on('close-prevented', () => {
      if (this.#phase === 'quitting') this.#phase = 'running';
    });
    windowList.on('closed', () => this.#onWindowClosed());
  }

  /**
   * Starts the browser while the program is still loading, unless another instance uses its profile. Unit
   * tests don't call it, so they start no browser.
   */
  prepare(): void {
    readiness.isLaunched = true;
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
      process.on(signal, () => this.#obeySignal());
    browserTrouble.on('failed', (reason) => {
      // Programs may send their console elsewhere.
      process.stderr.write(`${reason}\n`);
      this.exit(1);
    });
    if (this.#lock.take()) runningBrowser().catch(() => {});
  }

  /** Emits `ready` once the main module has been evaluated. */
  async launch(mainModule: Promise<unknown>): Promise<void> {
    try {
      await mainModule;
    } catch (error) {
      console.error('The application did not start:', error);
      this.exit(1);
      return;
    }
    await measureScreen();
    if (this.#phase !== 'running') return;
    runningBrowser().catch(() => {});
    readiness.isReady = true;
    announce(this, 'will-finish-launching');
    announce(this, 'ready', {}, {});
    this.#ready.resolve();
    if (!this.#lock.take()) return;
    this.#lock.watch(({ argv, workingDirectory, additionalData }) =>
      announce(this, 'second-instance', {}, argv, workingDirectory, additionalData),
    );
  }

  isReady(): boolean {
    return readiness.isReady;
  }

  whenReady(): Promise<void> {
    return this.#ready.promise;
  }

  /** Closes all windows first; each can prevent it. */
  quit(): void {
    if (this.#phase !== 'running' || !announce(this, 'before-quit')) return;
    this.#phase = 'quitting';
    const windows = windowList.all;
    if (windows.length === 0) this.#finishQuit();
    for (const window of windows) if (!window.isDestroyed()) window.close();
  }

  /** Destroys all windows without asking them. */
  exit(exitCode = 0): void {
    if (this.#phase === 'exiting') return;
    this.#phase = 'exiting';
    for (const window of windowList.all) window.destroy();
    void this.#end(exitCode);
  }

  /** Takes effect when the process exits. */
  relaunch(options: RelaunchOptions = {}): void {
    this.#relaunchOptions = options;
  }

  focus(): void {
    (windowList.focused ?? windowList.all.at(-1))?.focus();
  }

  requestSingleInstanceLock(additionalData?: unknown): boolean {
    if (this.#lock.take()) return true;
    // Chromium puts switches first and adds some of its own.
    const [program = '', ...args] = process.argv;
    const isSwitch = (argument: string) => argument.startsWith('--');
    const switches = [...args.filter(isSwitch), `--original-process-start-time=${Date.now()}`];
    const argv = [program, ...switches, ...args.filter((argument) => !isSwitch(argument))];
    this.#lock.announce({ argv, workingDirectory: process.cwd(), additionalData });
    return false;
  }

  hasSingleInstanceLock(): boolean {
    return this.#lock.isHeld;
  }

  getName(): string {
    return this.name;
  }

  getVersion(): string {
    return programInfo.version;
  }

  getAppPath(): string {
    return programInfo.folder;
  }

  getPath(name: FolderName): string {
    return getFolder(name);
  }

  /** Always an empty image. */
  async getFileIcon(_path: string): Promise<NativeImage> {
    return nativeImage.createEmpty();
  }

  /** The instance lock and the browser profile are in the user-data folder and move with it. */
  setPath(name: string, path: string): void {
    const shellFolder = getShellFolder();
    setFolder(name, path);
    if (getShellFolder() === shellFolder) return;
    this.#lock.release();
    this.#lock = new InstanceLock(getShellFolder());
    void closeBrowsers();
  }

  /** Empty before the application is ready, as in Electron. */
  getLocale(): string {
    if (readiness.isLaunched && !readiness.isReady) return '';
    return commandLine.getSwitchValue('lang') || this.getSystemLocale();
  }

  getPreferredSystemLanguages(): string[] {
    return [new Intl.DateTimeFormat().resolvedOptions().locale];
  }

  getSystemLocale(): string {
    requireReady('app.getSystemLocale() can only be called after app is ready');
    return new Intl.DateTimeFormat().resolvedOptions().locale;
  }

  setAppUserModelId(_id: string): void {}

  /** No registration is needed: a second launch with a link has the same effect. */
  setAsDefaultProtocolClient(_protocol: string, _path?: string, _args?: string[]): boolean {
    return true;
  }

  getJumpListSettings(): JumpListSettings {
    return { minItems: 0, removedItems: [] };
  }

  /** Exists on Windows only. */
  setJumpList(_categories: JumpListCategory[] | null): 'ok' {
    return 'ok';
  }

  #onWindowCreated(window: BrowserWindow): void {
    this.#onPageCreated(window.webContents);
    announce(this, 'browser-window-created', {}, window);
  }

  #onPageCreated(page: WebContents): void {
    announce(this, 'web-contents-created', {}, page);
    page.on('guest-created', (guest) => this.#onPageCreated(guest));
    page.on('render-process-gone', (event, details) =>
      this.emit('render-process-gone', event, page, details),
    );
  }

  #onWindowClosed(): void {
    if (windowList.all.length > 0) return;
    if (this.#phase === 'quitting') this.#finishQuit();
    if (this.#phase !== 'running') return;
    const isHeard = this.listenerCount('window-all-closed') > 0;
    announce(this, 'window-all-closed');
    if (!isHeard && readiness.isLaunched) this.quit();
  }

  #finishQuit(): void {
    if (announce(this, 'will-quit')) this.exit();
    else this.#phase = 'running';
  }

  async #end(exitCode: number): Promise<void> {
    announce(this, 'quit', {}, exitCode);
    await closeBrowsers();
    this.#lock.release();
    if (this.#relaunchOptions) relaunch(this.#relaunchOptions);
    process.exit(exitCode);
  }

  /**
   * A repeated signal quits without asking the windows. Signals that follow each other immediately count as
   * one: Ctrl+C can arrive from the terminal and from the parent process.
   */
  #obeySignal(): void {
    this.#signalledAt ??= performance.now();
    if (performance.now() - this.#signalledAt < SIGNAL_REPEAT_MS) this.quit();
    else this.exit(1);
  }
}

export const app = new App();
