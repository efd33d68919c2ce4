import { mkdirSync, writeFileSync } from 'node:fs';
import { registerHooks } from 'node:module';
import path from 'node:path';
import { vi } from 'vitest';

const electronStandIn = new URL('../../../../../chromium-shell/electron.ts', import.meta.url).href;

// Node.js loads packages itself and ignores Vitest's aliases.
registerHooks({
  resolve: (specifier, context, nextResolve) =>
    specifier === 'electron' ? { url: electronStandIn, shortCircuit: true } : nextResolve(specifier, context),
});

/** A real updater for version 1.0.0, installed in this folder, that never quits the process. */
export async function createRealUpdater(folder: string) {
  const { AppImageUpdater, CancellationToken } = await import('electron-updater');
  const { ElectronHttpExecutor } = await import('electron-updater/out/electronHttpExecutor.js');
  mkdirSync(folder, { recursive: true });
  const appUpdateConfigPath = path.join(folder, 'app-update.yml');
  writeFileSync(appUpdateConfigPath, 'updaterCacheDirName: updates');
  const quit = vi.fn();
  const autoUpdater = new AppImageUpdater(null, {
    version: '1.0.0',
    name: 'Torvan',
    isPackaged: true,
    appUpdateConfigPath,
    userDataPath: folder,
    baseCachePath: folder,
    whenReady: async () => {},
    relaunch: () => {},
    quit,
    onQuit: () => {},
  });
  Object.assign(autoUpdater, { httpExecutor: new ElectronHttpExecutor() });
  return { autoUpdater, CancellationToken, quit };
}
