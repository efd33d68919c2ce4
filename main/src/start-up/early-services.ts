import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { Admission } from '../core/admission.ts';
import { IpcRegistrar } from '../core/ipc/registrar.ts';
import { DeepLinkService } from '../core/links/deep-link-service.ts';
import { AppProtocolService } from '../core/protocol/app-protocol-service.ts';
import { ShortcutScopeManager } from '../core/shortcuts/scope-manager.ts';
import { WindowManager } from '../core/windows/window-manager.ts';
import type { ErrorReporter } from '../features/diagnostics/console/error-reporter.ts';

/** Where the built files are. */
export interface ProgramFiles {
  preloadPath: string;
  rendererDistPath: string;
}

export type EarlyServices = ReturnType<typeof createEarlyServices>;

/**
 * Services that are needed before Electron is ready: the page scheme must be registered, and links and second
 * launches may arrive at any time.
 */
export function createEarlyServices(
  { preloadPath, rendererDistPath }: ProgramFiles,
  settings: BuildSettings,
  errorReporter: ErrorReporter,
) {
  const admission = new Admission();
  const shortcutScopeManager = new ShortcutScopeManager();
  const windowManager = new WindowManager({
    preloadPath,
    sessionPartition: settings.sharedSessionPartition,
    attachShortcuts: (window) => shortcutScopeManager.attachWindow(window),
  });
  return {
    errorReporter,
    admission,
    shortcutScopeManager,
    windowManager,
    ipcRegistrar: new IpcRegistrar(windowManager),
    appProtocolService: new AppProtocolService({ rendererDistPath, settings }),
    deepLinkService: new DeepLinkService({ admission, windowManager }),
  };
}
