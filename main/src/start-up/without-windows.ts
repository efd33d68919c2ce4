import { app } from 'electron';
import { errorConsoleLogger } from '#shared/errors/error-console-logger.ts';
import type { AutoUpdateService } from '../core/updater/auto-update-service.ts';
import type { AuthBootstrap } from './auth-bootstrap.ts';
import type { EarlyServices } from './early-services.ts';

/**
 * Ends the application with its last window, except on macOS. Only the window manager's windows count:
 * overlays stay hidden and are no reason to go on.
 */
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

/** Opens a window when the application is asked for and has none. */
export function openWindowOnRequest(
  services: Pick<EarlyServices, 'windowManager' | 'deepLinkService'> & {
    autoUpdateService: Pick<AutoUpdateService, 'checkAndShowUpdateIfNeeded'>;
  },
  authBootstrap: Pick<AuthBootstrap, 'run'>,
): void {
  const { windowManager, deepLinkService, autoUpdateService } = services;
  deepLinkService.on('app:restore', () => {
    console.log('[MAIN_AUTH] app:restore 이벤트 수신');
    return authBootstrap.run('restore');
  });
  const openWindow = async () => {
    if (windowManager.getAllWindows().length > 0) return;
    console.log('[MAIN_AUTH] activate 이벤트에서 윈도우 없음, 인증 분기 재실행');
    await autoUpdateService.checkAndShowUpdateIfNeeded();
    // Another click may have opened one while the feed was read.
    if (windowManager.getAllWindows().length === 0) await authBootstrap.run('activate');
  };
  app.on('activate', () => {
    openWindow().catch((error) => errorConsoleLogger.error(error));
  });
}
