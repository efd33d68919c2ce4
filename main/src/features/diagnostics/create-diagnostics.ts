import { join } from 'node:path';
import { app, session } from 'electron';
import { getApplicationVersion } from '#main/core/application-version.ts';
import { diagnosticsLogger } from '#main/core/diagnostics/logger.ts';
import type { Feature } from '#main/core/feature.ts';
import { privateTempFolder } from '#main/core/paths/private-temp-folder.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { createAnonymousFallbackLog } from './fallback/anonymous-fallback-log.ts';
import { getAnonymousFallbackDirectoryCandidates } from './fallback/fallback-directories.ts';
import { rendererBatches, runtimeEvents } from './intake/shell-signals.ts';
import type { TempCleanupTarget } from './retention/old-files.ts';
import { createDiagnosticsService, type DiagnosticsServiceDependencies } from './service.ts';
import { diagnosticsStorageLimits } from './storage-limits.ts';
import type { HttpUploadBackendOptions } from './upload/http-backend.ts';
import { selectUploadBackend } from './upload/select-backend.ts';

export interface DiagnosticsOptions extends Pick<DiagnosticsServiceDependencies, 'writerFailureReporter'> {
  authService: { readonly userId: number | undefined };
  /** Requests the signed-in user from the service. */
  authApi: { getUser(): Promise<{ id: number } | undefined> };
  apiClient: HttpUploadBackendOptions['client'];
  settings: Pick<BuildSettings, 'diagnosticsHttpUploadDefault' | 'sharedSessionPartition'>;
}

/** Creates the diagnostics service of the application. */
export function createDiagnostics(options: DiagnosticsOptions) {
  const { authService, authApi, apiClient, settings, writerFailureReporter } = options;
  const baseDir = join(app.getPath('userData'), 'diagnostics');
  const fallbackDirectories = getAnonymousFallbackDirectoryCandidates(baseDir);
  const getCachedUserId = () => authService.userId?.toString();
  const diagnosticsApp = createDiagnosticsService({
    platform: process.platform,
    baseDir,
    logger: diagnosticsLogger,
    ipc: rendererBatches,
    runtimeEvents,
    backend: selectUploadBackend({
      client: apiClient,
      fetch: (url, init) => session.fromPartition(settings.sharedSessionPartition).fetch(url, init),
      httpUploadDefault: settings.diagnosticsHttpUploadDefault,
    }),
    getUserId: async () => getCachedUserId() ?? (await findUserId(authApi)),
    getCachedUserId,
    getAppVersion: getApplicationVersion,
    anonymousFallback: createAnonymousFallbackLog({ directoryCandidates: fallbackDirectories }),
    writerFailureReporter,
    tempCleanupTargets: [...fallbackDirectories.map(oldFallbackFiles), computerUseScreenshots()],
  });
  return { services: { diagnosticsApp }, dispose: () => diagnosticsApp.dispose() } satisfies Feature;
}

/** Undefined if nobody is signed in or the service can't be reached. */
async function findUserId(authApi: DiagnosticsOptions['authApi']): Promise<string | undefined> {
  try {
    return (await authApi.getUser())?.id.toString();
  } catch {
    return undefined;
  }
}

function oldFallbackFiles(directory: string): TempCleanupTarget {
  return {
    directory,
    maxAgeMs: diagnosticsRuntimeLimits.failedArchiveRetentionDays * 24 * 60 * 60 * 1000,
    match: (name) => name.startsWith('anonymous-') && name.endsWith('.txt'),
  };
}

function computerUseScreenshots(): TempCleanupTarget {
  return {
    directory: privateTempFolder('torvan-computer-use'),
    maxAgeMs: diagnosticsStorageLimits.computerUseTempMaxAgeMs,
    match: (name) => name.endsWith('.png'),
  };
}
