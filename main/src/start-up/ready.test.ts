import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { app, BrowserWindow, dialog } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { diagnosticsLogger } from '../core/diagnostics/logger.ts';
import { silentErrorReporter } from '../features/diagnostics/console/error-reporter.ts';
import { createEarlyServices } from './early-services.ts';
import { endFailedStart } from './failed-start.ts';
import { StartupDiagnostics, startupLog } from './log/startup-diagnostics.ts';
import { runReadySequence } from './ready.ts';

let userData: string;

beforeEach(() => {
  userData = mkdtempSync(path.join(tmpdir(), 'failed-start-'));
  vi.spyOn(app, 'getPath').mockImplementation((name) => path.join(userData, name === 'userData' ? '' : name));
});
afterEach(() => {
  diagnosticsLogger.setPreInitFallback(undefined);
  rmSync(userData, { recursive: true });
});

const readTrace = () =>
  readFileSync(path.join(userData, 'diagnostics/fallback/anonymous-latest.txt'), 'utf8');

test('an unreadable database aborts the start with a message, and leaves a log', async () => {
  mkdirSync(path.join(userData, 'local.db'), { recursive: true });
  const exit = vi.spyOn(app, 'exit').mockImplementation(() => {});
  const errorBox = vi.spyOn(dialog, 'showErrorBox').mockImplementation(() => {});
  vi.spyOn(process.stderr, 'write').mockReturnValue(true);

  const early = createEarlyServices(
    { preloadPath: '', rendererDistPath: '' },
    productionSettings,
    silentErrorReporter,
  );
  await runReadySequence(early, productionSettings).catch((error) =>
    endFailedStart(error, silentErrorReporter),
  );

  expect(errorBox.mock.lastCall?.[1]).toContain('unable to open database file');
  expect(exit).toHaveBeenCalledWith(1);
  expect(BrowserWindow.getAllWindows()).toEqual([]);
  expect(readTrace()).toContain('"event":"container_init_failed"');
});

test('a start that finds the disk full says so in plain words', async () => {
  vi.spyOn(app, 'exit').mockImplementation(() => {});
  vi.spyOn(app, 'getLocale').mockReturnValue('en');
  const errorBox = vi.spyOn(dialog, 'showErrorBox').mockImplementation(() => {});
  vi.spyOn(process.stderr, 'write').mockReturnValue(true);
  await endFailedStart(Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' }), silentErrorReporter);
  expect(errorBox.mock.lastCall?.[1]).toContain('no free space left');
});

test('if the diagnostics log fails, the application starts and logs to the file', async () => {
  const diagnostics = new StartupDiagnostics();
  diagnostics.begin();
  await diagnostics.open({
    init: () => {
      throw new Error('no room');
    },
    getActiveDbPath: () => undefined,
  });
  startupLog('i18n').error('i18n_init_failed');
  expect(readTrace()).toContain('"event":"diagnostics_init_failed"');
  expect(readTrace()).toContain('"event":"i18n_init_failed"');
});
