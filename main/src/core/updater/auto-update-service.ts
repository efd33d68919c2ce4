import { app, type BrowserWindow } from 'electron';
import { messageOf } from '#shared/errors/describe-error.ts';
import { textOfError } from '#shared/errors/error-text.ts';
import type { ShowUpdateOptions, UpdateCheckResult, UpdateState } from '#shared/ipc/namespaces/updater.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { pause } from '../async/pause.ts';
import type { CloseGuard } from '../close-guard/close-guard.ts';
import type { ConfigService } from '../config/config-service.ts';
import type { I18nService } from '../i18n/i18n-service.ts';
import { createSender } from '../ipc/senders.ts';
import type { WindowManager } from '../windows/window-manager.ts';
import { LastUpdateCheck } from './last-update-check.ts';
import type { UpdateSource } from './update-source.ts';
import { isNewerVersion } from './versions.ts';

/** The application's first window waits for the answer of most networks, not for one that never comes. */
const FEED_PATIENCE_MS = 1000;

/** Several triggers come at once, as when the update window closes and another one gains the focus. */
const PAUSE_AFTER_CHECK_MS = 1000;

export interface AutoUpdateOptions {
  currentVersion: string;
  settings: Pick<BuildSettings, 'autoUpdateEnabled' | 'autoUpdateIntervalMs'>;
  configService: Pick<ConfigService, 'get' | 'set'>;
  i18nService: Pick<I18nService, 'translate'>;
  windowManager: Pick<WindowManager, 'on' | 'createWindow' | 'closeAllWindows' | 'getAllWindows'>;
  closeGuard: Pick<CloseGuard, 'prepareWorkspaceWindowsClose' | 'enableForceQuit'>;
  updateSource: UpdateSource;
  /** Takes down what runs in the background, within a time limit. */
  disposeServices(): Promise<void>;
}

/** Looks for new versions, offers them in a window of their own and installs what the user accepts. */
export class AutoUpdateService {
  readonly #options: AutoUpdateOptions;
  readonly #lastCheck: LastUpdateCheck;
  #isProcessing = false;
  #updateWindow: BrowserWindow | null = null;
  /** Aborted when the update window closes. */
  #download: AbortController | null = null;
  /** From its start on the other windows are gone and no service runs: the application can only end. */
  #installation: 'running' | 'failed' | undefined;
  #skipsWindowAllClosed = false;
  #isQuitting = false;
  /** What the update window shows; its page may be loaded anew. */
  #state: UpdateState | null = null;

  constructor(options: AutoUpdateOptions) {
    this.#options = options;
    this.#lastCheck = new LastUpdateCheck(options.configService);
  }

  /** The other windows are gone and no service runs: nothing may open any more. */
  get isInstalling(): boolean {
    return this.#installation !== undefined;
  }

  async init(): Promise<void> {
    const { settings, windowManager } = this.#options;
    if (!settings.autoUpdateEnabled) {
      console.log('[AUTO_UPDATER] 자동 업데이트 비활성화');
      return;
    }
    // From the first other window on, the last one that closes ends the application as usual.
    windowManager.on('window-created', (_window, type) => {
      if (type !== 'app-update') this.#skipsWindowAllClosed = false;
    });
    // Whoever may object has done so by now: the close guard has listened for longer.
    app.on('before-quit', ({ defaultPrevented }) => {
      this.#isQuitting = !defaultPrevented;
    });
    if (settings.autoUpdateIntervalMs > 0)
      setInterval(() => void this.checkAndShowUpdateIfNeeded(), settings.autoUpdateIntervalMs).unref();
    await this.offerBeforeFirstWindow();
  }

  /** Lasts until the user has answered, when there is a new version. A late answer of the feed comes by itself. */
  async offerBeforeFirstWindow(): Promise<void> {
    const offered = this.checkAndShowUpdateIfNeeded({ preventProcessExit: true });
    await Promise.race([offered, pause(FEED_PATIENCE_MS)]);
    if (this.#updateWindow) await offered;
  }

  /** Lasts until the offer has ended, when there is one to make. */
  async checkAndShowUpdateIfNeeded(options: ShowUpdateOptions = {}): Promise<void> {
    if (!this.#options.settings.autoUpdateEnabled || this.#isProcessing) return;
    this.#isProcessing = true;
    try {
      const version = await this.#findVersionToOffer(options);
      if (version === null) return;
      const isAlone = this.#options.windowManager.getAllWindows().length === 0;
      if (options.preventProcessExit && isAlone) this.#skipsWindowAllClosed = true;
      await this.openUpdateWindow(version);
    } finally {
      setTimeout(() => {
        this.#isProcessing = false;
      }, PAUSE_AFTER_CHECK_MS).unref();
    }
  }

  async checkForUpdates(): Promise<UpdateCheckResult> {
    const { settings, currentVersion, updateSource } = this.#options;
    const none = { updateAvailable: false, latestVersion: '', currentVersion };
    if (!settings.autoUpdateEnabled) {
      console.log('[AUTO_UPDATER] 자동 업데이트 비활성화, 업데이트 확인 스킵');
      return none;
    }
    try {
      const latest = await updateSource.findLatestVersion();
      if (!latest) {
        console.warn('[AUTO_UPDATER] 버전 정보를 가져올 수 없음');
        return none;
      }
      const { version, isReleased } = latest;
      const updateAvailable = isReleased && isNewerVersion(version, currentVersion);
      console.log(
        `[AUTO_UPDATER] 현재: ${currentVersion}, 최신: ${version}, 업데이트 필요: ${updateAvailable}`,
      );
      return { updateAvailable, latestVersion: version, currentVersion };
    } catch (error) {
      return { ...none, error: report('[AUTO_UPDATER] 업데이트 확인 실패:', error) };
    }
  }

  /** Lasts until the window has closed. However it closes, the version is put off for today. */
  async openUpdateWindow(version: string): Promise<void> {
    const { windowManager, currentVersion } = this.#options;
    const { promise: ended, resolve: end, reject: fail } = Promise.withResolvers<void>();
    try {
      const searchParams = { version, currentVersion };
      const window = windowManager.createWindow('app-update', { searchParams });
      this.#updateWindow = window;
      window.once('closed', () => {
        this.#updateWindow = null;
        this.#state = null;
        this.#download?.abort();
        if (this.#installation === 'running') return;
        this.#lastCheck.saveLastCheckInfo(version);
        if (this.#installation === 'failed') app.quit();
        end();
      });
      window.webContents.on('did-finish-load', () => {
        if (this.#state) this.#sendState(this.#state);
      });
      window.webContents.once('did-fail-load', (_event, code, description) =>
        fail(new Error(`업데이트 화면 로드 실패: ${code} ${description}`)),
      );
      await ended;
      // What waits for the answer would go on and open a window.
      if (this.#isQuitting) await new Promise(() => {});
    } catch (error) {
      console.error('[AUTO_UPDATER] 업데이트 창 열기 실패:', error);
      this.#updateWindow?.destroy();
    }
  }

  /** Fetches the offered version and goes on to install it; the update window shows how far it is. */
  async downloadUpdate(): Promise<void> {
    if (!this.#updateWindow || this.#download || this.#installation) return;
    const download = new AbortController();
    this.#download = download;
    this.#sendState({ state: 'downloading', percent: 0 });
    try {
      const files = await this.#options.updateSource.download(
        (percent) => this.#sendState({ state: 'downloading', percent }),
        download.signal,
      );
      download.signal.throwIfAborted();
      console.log('[AUTO_UPDATER] 다운로드 완료:', files);
      this.#sendState({ state: 'installing' });
      await this.quitAndInstall();
    } catch (error) {
      if (download.signal.aborted) console.log('[AUTO_UPDATER] 다운로드 취소됨');
      else {
        report('[AUTO_UPDATER] 다운로드 실패:', error);
        this.#sendError(error);
      }
    } finally {
      this.#download = null;
    }
  }

  skipUpdate(version: string): void {
    console.log('[AUTO_UPDATER] 업데이트 건너뛰기:', version);
    if (this.#installation === 'failed') app.relaunch();
    this.#updateWindow?.destroy();
  }

  /**
   * Everything is saved and at rest before the installer starts, since it waits for nobody. When it can't
   * start, the update window says so, and the application starts anew after it.
   */
  async quitAndInstall(): Promise<void> {
    const { closeGuard, windowManager, disposeServices, updateSource } = this.#options;
    const window = this.#updateWindow;
    if (!window) return;
    const isPrepared = await closeGuard.prepareWorkspaceWindowsClose('app');
    if (window.isDestroyed()) return;
    if (!isPrepared) {
      window.destroy();
      return;
    }
    this.#installation = 'running';
    this.#skipsWindowAllClosed = true;
    try {
      closeGuard.enableForceQuit();
      windowManager.closeAllWindows({ except: window });
      await disposeServices();
      await updateSource.install();
    } catch (error) {
      console.error('[AUTO_UPDATER] quitAndInstall error', messageOf(error));
      this.#installation = 'failed';
      if (!window.isDestroyed()) {
        this.#sendError(error);
        return;
      }
      app.relaunch();
      app.quit();
    }
  }

  /** Whether the application stays although its last window has closed; true once. */
  consumeSkipWindowAllClosedTicket(): boolean {
    const skips = this.#skipsWindowAllClosed;
    this.#skipsWindowAllClosed = false;
    return skips;
  }

  #sendError(error: unknown): void {
    this.#sendState({ state: 'error', error: textOfError(error, this.#options.i18nService.translate) });
  }

  #sendState(state: UpdateState): void {
    this.#state = state;
    if (this.#updateWindow) createSender(this.#updateWindow).updater.updateState(state);
  }

  async #findVersionToOffer({ ignoreVersionCheck }: ShowUpdateOptions): Promise<string | null> {
    const { updateAvailable, latestVersion, error } = await this.checkForUpdates();
    if (error !== undefined) return null;
    if (!updateAvailable) {
      console.log('[AUTO_UPDATER] 최신 버전 사용 중');
      return null;
    }
    if (!ignoreVersionCheck && !this.#lastCheck.shouldCheckForUpdates(latestVersion)) {
      console.log('[AUTO_UPDATER] 이 버전은 이미 건너뛰기함, 스킵:', latestVersion);
      return null;
    }
    console.log('[AUTO_UPDATER] 업데이트 있음', latestVersion);
    return latestVersion;
  }
}

/** Answers the error's message. A network that comes and goes is nothing to look into. */
function report(failure: string, error: unknown): string {
  const message = messageOf(error);
  if (/ERR_NETWORK_(CHANGED|IO_SUSPENDED)/.test(message))
    console.warn('[AUTO_UPDATER] 일시적 네트워크 에러:', message);
  else console.error(failure, message);
  return message;
}
