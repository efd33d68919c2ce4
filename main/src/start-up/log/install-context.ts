import { app } from 'electron';
import { getApplicationVersion } from '../../core/application-version.ts';
import { componentLog } from '../../core/diagnostics/component-log.ts';

/** Logs where and how the application is installed. */
export function logInstallContext(): void {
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
