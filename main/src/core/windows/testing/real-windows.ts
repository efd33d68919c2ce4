import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll } from 'vitest';
import { buildPreload } from '#scripts/building/builders.ts';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { AppProtocolService } from '../../protocol/app-protocol-service.ts';
import { WindowManager } from '../window-manager.ts';

/** A window manager with real windows and the real bridge, whose pages contain only a title. */
export async function createRealWindows(): Promise<WindowManager> {
  const folder = mkdtempSync(path.join(tmpdir(), 'real-windows-'));
  afterAll(() => rmSync(folder, { recursive: true }));
  await buildPreload(folder);
  for (const page of ['workspace', 'auth'])
    writeFileSync(path.join(folder, `${page}.html`), `<title>${page}</title>`);
  await new AppProtocolService({ rendererDistPath: folder, settings: productionSettings }).init();
  return new WindowManager({
    preloadPath: path.join(folder, 'preload.cjs'),
    sessionPartition: productionSettings.sharedSessionPartition,
    attachShortcuts: () => {},
  });
}
