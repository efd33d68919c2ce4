import { globSync } from 'node:fs';
import { join } from 'node:path';
import { app, net, type Session, session } from 'electron';
import { expect, test, vi } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { createScanning } from '../scanning/create-scanning.ts';
import { createDocumentSync } from './create-document-sync.ts';
import { writeFiles } from './testing/write-files.ts';

const PROJECT = 7;

test('what it knows is kept, and what failed for good is reported when the application ends', async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  const userData = createTempDirectory();
  const folder = createTempDirectory();
  writeFiles(folder, 'a.pdf', 'b.pdf');
  vi.spyOn(app, 'getPath').mockReturnValue(userData);
  vi.spyOn(net, 'isOnline').mockReturnValue(true);
  const refuseFiles = async (_url: unknown, init?: RequestInit) =>
    init?.method === 'GET' ? Response.json([]) : Response.json({}, { status: 400 });
  vi.spyOn(session, 'fromPartition').mockReturnValue({ fetch: refuseFiles } as Session);
  const sendMessage = vi.fn();

  const scanning = createScanning({ settings: productionSettings });
  const { services, dispose } = createDocumentSync({
    ...scanning.services,
    settings: productionSettings,
    configService: { get: () => null, set: () => {}, on: () => () => {} },
    i18nService: { translate: (key) => key },
    authSession: { tryReauthWithTokenFromVault: async () => {} },
    errorReporter: { sendMessage },
    projectService: { getProjectId: () => PROJECT },
    windowManager: { getWorkspaceWindows: () => [], getProjectPathForWindow: () => null },
  });
  const isBusy = async () => (await services.docSyncService.getAnyBusyState()).hasLocalJobs;
  await services.docSyncService.start(PROJECT, folder);
  await expect.poll(isBusy).toBe(true);
  await expect.poll(isBusy).toBe(false);
  expect(sendMessage).not.toHaveBeenCalled();
  // Where it can't keep what it knows, it reads everything anew the next time.
  expect(globSync(`doc-sync/*/proj_${PROJECT}.db`, { cwd: userData })).toHaveLength(1);

  await dispose();
  await scanning.dispose();
  expect(sendMessage.mock.calls).toMatchObject([
    [expect.stringContaining('TicketFailed'), { extra: { fileCount: 2 } }],
  ]);
  await services.docSyncService.start(PROJECT, join(folder, 'again'));
  expect(await services.docSyncService.getAnyBusyState()).toEqual({ isScanning: false, hasLocalJobs: false });
});
