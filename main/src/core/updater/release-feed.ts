import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { app, type Session } from 'electron';
import type { ProgressInfo } from 'electron-updater';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { LatestVersion, UpdateSource } from './update-source.ts';

const log = areaLog('AUTO_UPDATER');

/** The first window waits for the feed, which may never answer. */
const FEED_TIME_LIMIT_MS = 10_000;

type UpdaterModule = Pick<typeof import('electron-updater'), 'autoUpdater' | 'CancellationToken'>;

export type ReleaseFeedSettings = Pick<
  BuildSettings,
  'updateFeedUrl' | 'onPremisesUpdateOrigin' | 'differentialDownloadEnabled'
>;

/** Reads the release feed of the deployment and installs updates with the platform's updater. */
export class ReleaseFeed implements UpdateSource {
  readonly #settings: ReleaseFeedSettings;
  readonly #load: () => Promise<UpdaterModule>;
  readonly #platform: NodeJS.Platform;
  #configured: UpdaterModule | undefined;

  constructor(settings: ReleaseFeedSettings, load = loadUpdater, platform = process.platform) {
    this.#settings = settings;
    this.#load = load;
    this.#platform = platform;
  }

  async findLatestVersion(): Promise<LatestVersion | null> {
    const { autoUpdater } = await this.#setUp();
    const result = await withinTimeLimit(autoUpdater.checkForUpdates(), FEED_TIME_LIMIT_MS);
    return result && { version: result.updateInfo.version, isReleased: result.isUpdateAvailable };
  }

  async download(onProgress: (percent: number) => void, signal: AbortSignal): Promise<string[]> {
    const { autoUpdater, CancellationToken } = await this.#setUp();
    const token = new CancellationToken();
    const cancel = () => token.cancel();
    const forward = ({ percent }: ProgressInfo) => onProgress(percent);
    signal.addEventListener('abort', cancel);
    autoUpdater.on('download-progress', forward);
    try {
      return await autoUpdater.downloadUpdate(token);
    } catch (cause) {
      throw downloadError(cause);
    } finally {
      signal.removeEventListener('abort', cancel);
      autoUpdater.off('download-progress', forward);
    }
  }

  async install(): Promise<never> {
    const { autoUpdater } = await this.#setUp();
    const { promise, reject } = Promise.withResolvers<never>();
    autoUpdater.once('error', reject);
    // Runs the Windows installer silently and restarts the application afterwards.
    if (process.platform === 'win32') autoUpdater.quitAndInstall(true, true);
    else autoUpdater.quitAndInstall();
    return promise;
  }

  /** A failed set-up is retried on the next call. */
  async #setUp(): Promise<UpdaterModule> {
    if (this.#configured) return this.#configured;
    const { onPremisesUpdateOrigin, differentialDownloadEnabled } = this.#settings;
    const url = feedAddress(this.#settings);
    if (this.#platform === 'win32') await requirePublisher();
    const updaterModule = await this.#load();
    const { autoUpdater } = updaterModule;
    autoUpdater.autoDownload = false;
    autoUpdater.autoInstallOnAppQuit = false;
    autoUpdater.allowDowngrade = false;
    autoUpdater.disableDifferentialDownload = !differentialDownloadEnabled;
    autoUpdater.forceDevUpdateConfig = !app.isPackaged;
    autoUpdater.logger = updaterLog;
    if (onPremisesUpdateOrigin) allowOnly(new URL(onPremisesUpdateOrigin).origin, autoUpdater.netSession);
    autoUpdater.setFeedURL({
      provider: 'generic',
      url,
      useMultipleRangeRequest: !onPremisesUpdateOrigin,
    });
    log.info('업데이트 서버:', url);
    this.#configured = updaterModule;
    return updaterModule;
  }
}

const updaterLog = {
  info: (message: unknown) => log.info(message),
  warn: (message: unknown) => log.warn(message),
  error(message: unknown) {
    if (String(message).includes('Cannot download differentially'))
      log.warn('부분적 다운로드 실패, 전체 다운로드로 전환');
    else log.error(message);
  },
};

/** Replaces technical messages, such as "terminated" or checksum mismatches, by one for users. */
function downloadError(cause: unknown): unknown {
  if (!(cause instanceof Error) || 'syscall' in cause) return cause;
  const [message] = cause.message.split(/\n|, expected /);
  return new AppError({ code: ['Updater', 'DownloadBroken'], message, cause });
}

function feedAddress({ updateFeedUrl, onPremisesUpdateOrigin }: ReleaseFeedSettings): string {
  const address = updateFeedUrl.replace('{platform}', process.platform).replace('{arch}', process.arch);
  if (onPremisesUpdateOrigin) {
    const { protocol, origin } = new URL(address);
    if (protocol !== 'https:' || origin !== new URL(onPremisesUpdateOrigin).origin)
      throw new Error('앱 업데이트에는 현재 장비의 HTTPS 주소가 필요합니다.');
  }
  return address;
}

/**
 * On Windows the updater verifies the signature of an installer against `publisherName` in this file, and
 * skips the check if there is none. macOS always verifies signatures.
 */
async function requirePublisher(): Promise<void> {
  const file = app.isPackaged
    ? path.join(process.resourcesPath, 'app-update.yml')
    : path.join(app.getAppPath(), 'dev-app-update.yml');
  const hasPublisher = /^publisherName:\s*(?!null)[^\s~[]/m.test(await readFile(file, 'utf8'));
  if (!hasPublisher) throw new Error('앱 업데이트에는 설치 파일에 서명한 게시자의 이름이 필요합니다.');
}

/** Also blocks redirects, which are requests of their own. */
function allowOnly(origin: string, { webRequest }: Session): void {
  webRequest.onBeforeRequest(({ url }, callback) => {
    const cancel = URL.parse(url)?.origin !== origin;
    if (cancel) log.error('현재 장비 밖 업데이트 요청 차단');
    callback({ cancel });
  });
}

/** Loaded on first use, because it is slow to load. */
async function loadUpdater(): Promise<UpdaterModule> {
  const { default: updaterModule } = await import('electron-updater');
  return updaterModule;
}
