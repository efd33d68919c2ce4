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
