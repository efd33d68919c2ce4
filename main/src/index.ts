import path from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { app } from 'electron';
import { applyBackendStateNamespace } from './core/backend-state-namespace.ts';
import { buildSettings } from './core/build-settings.ts';
import { loadSystemCertificates } from './core/net/system-certificates.ts';
import { configureLogging } from './features/diagnostics/console/configure-logging.ts';
import { silentErrorReporter } from './features/diagnostics/console/error-reporter.ts';
import { createEarlyServices } from './start-up/early-services.ts';
import { endFailedStart } from './start-up/failed-start.ts';
import { runReadySequence } from './start-up/ready.ts';

const MAX_OPEN_FILES = 65536;
/** By itself V8 lets garbage pile up to several times what is in use: hundreds of megabytes while a large folder is read. */
const COLLECT_SOONER = '--heap-growing-percent=50';

// The relative paths are the same from the sources and from the built program.
const programFiles = {
  preloadPath: path.join(import.meta.dirname, '../dist/preload.cjs'),
  rendererDistPath: path.join(import.meta.dirname, '../../renderer/dist'),
};

const settings = buildSettings();
let errorReporter = silentErrorReporter;

try {
  await startMainProcess();
} catch (error) {
  endFailedStart(error, errorReporter);
}

async function startMainProcess(): Promise<void> {
  setFlagsFromString(COLLECT_SOONER);
  applyBackendStateNamespace(settings.backendStateNamespace);
  errorReporter = await configureLogging(settings);
  const early = createEarlyServices(programFiles, settings, errorReporter);
  if (!early.deepLinkService.requestSingleInstanceLock()) {
    app.quit();
    return;
  }
  void loadSystemCertificates();
  if (process.platform === 'darwin') process.setFdLimit(MAX_OPEN_FILES);
  app.setAppUserModelId('com.kelbrin.torvan');
  // Without a listener Electron would quit by itself.
  app.on('window-all-closed', () => {});
  app
    .whenReady()
    .then(() => runReadySequence(early, settings))
    .catch((error) => endFailedStart(error, errorReporter));
}
