import { app } from 'electron';
import { areaLog } from '#shared/log/area-log.ts';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import type { AutoUpdateService } from '../core/updater/auto-update-service.ts';
import type { AuthBootstrap } from '../features/auth/auth-bootstrap.ts';
import type { EarlyServices } from './early-services.ts';

const log = areaLog('MAIN_AUTH');

/** Quits when the last window closes, except on macOS. Hidden overlay windows don't count. */
export function quitWithLastWindow(
  services: Pick<EarlyServices, 'windowManager'> & {
    autoUpdateService: Pick<AutoUpdateService, 'consumeSkipWindowAllClosedTicket'>;
  },
  platform: NodeJS.Platform = process.platform,
): void {
  const { windowManager, autoUpdateService } = services;
  windowManager.on('all-windows-closed', () => {
    if (!autoUpdateService.consumeSkipWindowAllClosedTicket() && platform !== 'darwin') app.quit();
  });
}

/** Opens a window when the application is activated without a main window. */
export function openWindowOnRequest(
  services: Pick<EarlyServices, 'windowManager' | 'deepLinkService'> & {
    autoUpdateService: Pick<AutoUpdateService, 'offerBeforeFirstWindow' | 'isInstalling'>;
    authBootstrap: Pick<AuthBootstrap, 'run'>;
  },
): void {
  const { windowManager, deepLinkService, autoUpdateService, authBootstrap } = services;
  const isWindowMissing = () => !windowManager.getMainWindow() && !autoUpdateService.isInstalling;
  deepLinkService.on('app:restore', async () => {
    log.info('app:restore 이벤트 수신');
    if (isWindowMissing()) await authBootstrap.run('restore');
  });
  const openWindow = async () => {
    log.info('activate 이벤트에서 윈도우 없음, 인증 분기 재실행');
    await autoUpdateService.offerBeforeFirstWindow();
    // A window may have opened while the update feed was read.
    if (isWindowMissing()) await authBootstrap.run('activate');
  };
  app.on('activate', () => {
    if (isWindowMissing()) openWindow().catch((error) => errorConsoleLogger.error(error));
    // Not `hasVisibleWindows` of the event: it also counts the transparent windows of computer use.
    else if (!windowManager.getAllWindows().some((window) => window.isVisible()))
      deepLinkService.focusApplication();
  });
}
