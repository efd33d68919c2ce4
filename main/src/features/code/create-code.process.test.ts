import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { withBrowser } from '#chromium-shell/testing/with-browser.ts';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { IpcRegistrar } from '../../core/ipc/registrar.ts';
import { Processes } from '../../core/processes/processes.ts';
import { createRealWindows } from '../../core/windows/testing/real-windows.ts';
import { createCode } from './create-code.ts';

withBrowser();

const folder = mkdtempSync(join(tmpdir(), 'torvan-code-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

// The test uses `$$`, the process id of a POSIX shell.
test.skipIf(process.platform === 'win32')(
  'closing a page ends its terminals and preview servers',
  async () => {
    const windowManager = await createRealWindows();
    const { handlers, dispose } = createCode({
      windowManager,
      settings: { ...productionSettings, codeEnabled: true },
      processes: new Processes(),
      i18nService: { translate: String },
      folderSelectDialog: { show: async () => null },
    });
    new IpcRegistrar(windowManager).autoRegisterAllIPCs(handlers, String);
    const window = windowManager.createWindow('workspace');
    await once(window.webContents, 'did-finish-load');
    const ask = async (call: string): Promise<string> =>
      (await window.webContents.executeJavaScript(`torvan.code.${call}`)).data;

    const path = JSON.stringify(folder);
    const preview = await ask(`previewStatic(${path})`);
    const shell = await ask(`terminalOpen({ projectPath: ${path}, cols: 80, rows: 24 })`);
    await ask(`terminalWrite('${shell}', 'echo $$ > pid\\r')`);
    const pidFile = join(folder, 'pid');
    await expect.poll(() => existsSync(pidFile) && Number(readFileSync(pidFile, 'utf8'))).toBeGreaterThan(0);
    const pid = Number(readFileSync(pidFile, 'utf8'));
    expect([isRunning(pid), (await fetch(preview)).status]).toEqual([true, 404]);

    window.destroy();
    await expect.poll(() => isRunning(pid)).toBe(false);
    await expect
      .poll(() =>
        fetch(preview).then(
          () => 'served',
          () => 'gone',
        ),
      )
      .toBe('gone');
    await dispose();
  },
);
