import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { MAX_TIMER_MS } from '../../../core/async/pause.ts';
import { createDisabledUploadBackend, type DiagnosticsUploadBackend } from './backend.ts';
import { createMockUploadBackend } from './directory-backend.ts';
import { createHttpUploadBackend, type HttpUploadBackendOptions } from './http-backend.ts';

export interface BackendChoice extends HttpUploadBackendOptions {
  /** Used if the environment variable is not set. */
  httpUploadDefault: boolean;
}

export function selectUploadBackend(
  { httpUploadDefault, ...http }: BackendChoice,
  environment: NodeJS.ProcessEnv = process.env,
): DiagnosticsUploadBackend {
  const { DIAGNOSTIC_LOG_MOCK_UPLOAD_DIR: directory, DIAGNOSTIC_LOG_HTTP_ENABLED: httpEnabled } = environment;
  if (directory) return createMockUploadBackend(directory);
  const isHttpEnabled = httpEnabled === '1' || (httpEnabled !== '0' && httpUploadDefault);
  return isHttpEnabled ? createHttpUploadBackend(http) : createDisabledUploadBackend();
}

/** The polling interval from the environment; invalid values give the default. */
export function readPollInterval(environment: NodeJS.ProcessEnv = process.env): number {
  const interval = Number(environment.DIAGNOSTIC_LOG_POLL_INTERVAL_MS);
  return interval > 0 ? Math.min(interval, MAX_TIMER_MS) : diagnosticsRuntimeLimits.collectionPollIntervalMs;
}
