import { arch, availableParallelism, cpus, freemem, platform, release, totalmem } from 'node:os';
import path from 'node:path';
import { app } from 'electron';
import { areaLog } from '#shared/log/area-log.ts';
import { getApplicationVersion } from '../../core/application-version.ts';
import { componentLog } from '../../core/diagnostics/component-log.ts';
import { toOrderedCounts } from '../../core/diagnostics/counts.ts';
import { diagnosticsLogger } from '../../core/diagnostics/logger.ts';
import {
  type AnonymousFallbackLog,
  createAnonymousFallbackLog,
} from '../../features/diagnostics/fallback/anonymous-fallback-log.ts';
import { getAnonymousFallbackDirectoryCandidates } from '../../features/diagnostics/fallback/fallback-directories.ts';
import { logProcessElevation } from './process-elevation.ts';

const BUILD_ENVIRONMENT = 'production';

interface DiagnosticsLog {
  init(): void;
  getActiveDbPath(): string | undefined;
}

export function startupLog(module: string) {
  return componentLog('startup', module, { fingerprintPrefix: 'startup' });
}

/**
 * Logs the start-up to a separate file until the diagnostics log is open, so that a failed start leaves a
 * trace.
 */
export class StartupDiagnostics {
  /** Null if the system does not provide it. */
  readonly userDataPath = valueOrNull(() => app.getPath('userData'));
  readonly #fallbackLog: AnonymousFallbackLog;

  constructor() {
    const baseDirectory =
      this.userDataPath === null ? undefined : path.join(this.userDataPath, 'diagnostics');
    this.#fallbackLog = createAnonymousFallbackLog({
      directoryCandidates: getAnonymousFallbackDirectoryCandidates(baseDirectory),
    });
  }

  begin(): void {
    diagnosticsLogger.setPreInitFallback((event) =>
      this.#fallbackLog.write(event, { defaultProcess: 'main' }),
    );
    areaLog('MAIN_AUTH').info('앱 ready 후 초기 인증 부트스트랩 시작', {
      platform: process.platform,
      buildEnv: BUILD_ENVIRONMENT,
    });
    startupLog('bootstrap').info('app_ready', {
      platform: process.platform,
      arch: process.arch,
      buildEnv: BUILD_ENVIRONMENT,
      appVersion: getApplicationVersion(),
      shellVersion: process.versions.electron ?? null,
      userDataPath: this.userDataPath,
      anonymousFallbackPath: this.#fallbackLog.getActiveFilePath() ?? null,
    });
    logInstallContext();
    logProcessElevation();
  }

  /** If the log can't be opened, the application starts anyway and important events go to the file. */
  async open(diagnosticsLog: DiagnosticsLog): Promise<void> {
    const log = startupLog('diagnostics');
    const open = () => {
      diagnosticsLog.init();
      diagnosticsLogger.setPreInitFallback(undefined);
    };
    try {
      await log.step('diagnostics_init', open, {
        payload: { userDataPath: this.userDataPath },
        outcome: () => ({
          activeDbPath: diagnosticsLog.getActiveDbPath() ?? null,
          anonymousFallbackPath: this.#fallbackLog.getActiveFilePath() ?? null,
        }),
        failureLevel: 'fatal',
        onFailure: (error) => areaLog('DIAGNOSTICS').error('진단 로그 초기화 실패', error),
      });
    } catch {
      return;
    }
    const { memory, ...profile } = collectSystemProfile();
    log.info('startup_system_profile', {
      appVersion: getApplicationVersion(),
      ...profile,
      memory: { totalBytes: memory.totalBytes, freeBytesAtStartup: memory.freeBytes },
    });
  }
}

/** Logs where and how the application is installed. */
function logInstallContext(): void {
  componentLog('startup', 'runtime').info('install_context_resolved', {
    isPackaged: app.isPackaged,
    appVersion: getApplicationVersion(),
    execPath: process.execPath,
    appPath: valueOrNull(() => app.getAppPath()),
    resourcesPath: process.resourcesPath ?? null,
    cwd: valueOrNull(() => process.cwd()),
    userDataPath: valueOrNull(() => app.getPath('userData')),
    logsPath: valueOrNull(() => app.getPath('logs')),
    // Arguments may contain document names or sign-in links, so only their number is logged.
    processArgvCount: process.argv.length,
  });
}

function valueOrNull(read: () => string): string | null {
  try {
    return read();
  } catch {
    return null;
  }
}

/** Hardware and system versions, logged at each start. */
function collectSystemProfile() {
  const processors = cpus();
  return {
    platform: platform(),
    arch: arch(),
    osRelease: release(),
    runtimeVersion: process.version,
    shellVersion: process.versions.electron ?? null,
    cpu: {
      logicalCpuCount: processors.length,
      availableParallelism: availableParallelism(),
      modelCounts: toOrderedCounts(processors.map(({ model }) => model || 'unknown')),
    },
    memory: { totalBytes: totalmem(), freeBytes: freemem() },
  };
}
