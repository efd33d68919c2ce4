import type { ShowUpdateOptions } from '#shared/ipc/api/updater.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { MainIpcHandlers } from '../ipc/handler-registry.ts';
import type { AutoUpdateService } from './auto-update-service.ts';

export function createUpdaterHandlers(autoUpdateService: AutoUpdateService): IpcHandlerSet {
  const handlers: MainIpcHandlers<'updater'> = {
    checkForUpdates: () => autoUpdateService.checkForUpdates(),
    skipUpdate: (version) => autoUpdateService.skipUpdate(version),
    downloadAndInstall: () => autoUpdateService.downloadUpdate(),
    // Where a page leaves them out, the message event stands in their place and has none of them.
    checkAndShowUpdateIfNeeded: (options) =>
      autoUpdateService.checkAndShowUpdateIfNeeded(options as ShowUpdateOptions),
  };
  return bindIpcHandlers(ipcContractRegistry.updater, handlers);
}
