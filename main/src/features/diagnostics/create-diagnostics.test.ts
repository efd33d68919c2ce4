import { join } from 'node:path';
import { app, ipcMain } from 'electron';
import { expect, onTestFinished, test, vi } from 'vitest';
import { diagnosticsLogger } from '#main/core/diagnostics/logger.ts';
import { storedEvent } from '#shared/diagnostics/testing/stored-event.ts';
import { DIAGNOSTICS_LOG_BATCH_CHANNEL } from '#shared/ipc/contract.ts';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { createDiagnostics } from './create-diagnostics.ts';
import { readRows, record } from './testing/events.ts';
import { createTempDirectory } from './testing/temp-directory.ts';

test('the log receives events of the main process and its pages, and rejects others', async () => {
  const userData = createTempDirectory();
  vi.spyOn(app, 'getPath').mockReturnValue(userData);
  const { services, dispose } = createDiagnostics({
    authService: { userId: 42 },
    authApi: { getUser: async () => undefined },
    apiClient: { get: async () => ({ shouldCollect: false }), post: async () => ({}) },
    settings: productionSettings,
  });
  const application = services.diagnosticsApp;
  application.init();
  onTestFinished(dispose);

  diagnosticsLogger.log(record('main'));
  const sendBatch = (url: string, event: string) =>
    ipcMain.emit(
      DIAGNOSTICS_LOG_BATCH_CHANNEL,
      { sender: { id: 3 }, senderFrame: { parent: null, url } },
      {
        schemaVersion: 1,
        source: 'renderer',
        windowId: 'w',
        seqStart: 1,
        seqEnd: 1,
        sentAt: 1,
        events: [storedEvent(event)],
      },
    );
  sendBatch('app://local/workspace.html', 'page');
  sendBatch('https://elsewhere.example/', 'stranger');
  await application.flush();

  expect(application.getActiveDbPath()).toContain(join(userData, 'diagnostics', 'db'));
  const rows = readRows(application.getActiveDbPath()).filter(({ channel }) => channel === 'app');
  expect(rows.map(({ event, process }) => [event, process])).toEqual([
    ['page', 'renderer'],
    ['main', 'main'],
  ]);
});
