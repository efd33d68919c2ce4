import { updater } from '#shared/ipc/namespaces/updater.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../ipc/bind-handlers.ts';
import type { AutoUpdateService } from './auto-update-service.ts';

export function createUpdaterHandlers(autoUpdateService: AutoUpdateService): IpcHandlerSet {
  return bindIpcHandlers(updater, {
    checkForUpdates: () => autoUpdateService.checkForUpdates(),
    skipUpdate: (_event, version) => autoUpdateService.skipUpdate(version),
    downloadAndInstall: () => autoUpdateService.downloadUpdate(),
    checkAndShowUpdateIfNeeded: (_event, options) => autoUpdateService.checkAndShowUpdateIfNeeded(options),
  });
}
