import { join } from 'node:path';
import { findChromium } from '#chromium-shell/browser/find-chromium.ts';
import { runsOnElectron } from '#scripts/running/application.ts';
import { expect, test } from './fixtures.ts';

const isMacos = process.platform === 'darwin';
test.skip(runsOnElectron() && !isMacos, 'Electron knows where it runs');
const asOnMacos = {
  NODE_OPTIONS: `--import=${join(import.meta.dirname, 'steps/as-on-macos.ts')}`,
  // The application would look for it where Macs have theirs.
  TORVAN_CHROMIUM: findChromium(),
};
test.use({ environment: isMacos ? {} : asOnMacos });

test('on macOS the application outlives its windows, and a click on the dock brings one back', async ({
  application,
}) => {
  await application.start();
  const { shell } = application;
  for (const _visit of ['first', 'second']) {
    await expect.poll(() => application.openWindowTypes()).toEqual(['auth']);
    await shell.activate();
    const [window] = await shell.windows();
    await shell.closeWindow(window?.id ?? 0);
    await expect.poll(() => application.openWindowTypes()).toEqual([]);
    await shell.activate();
  }
  await expect.poll(() => application.openWindowTypes()).toEqual(['auth']);
  await application.quit();
});
