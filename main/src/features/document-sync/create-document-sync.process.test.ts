import { globSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { app, net, type Session, session } from 'electron';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import type { UploadTicketsAnswer, UploadTicketsRequest } from '#shared/service-api/documents.ts';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { createTestConfig } from '../../core/config/testing/test-config.ts';
import { createDocumentSync } from './create-document-sync.ts';
import { createScanning } from './scanning/create-scanning.ts';
import { writeFiles } from './testing/write-files.ts';

const PROJECT = 7;
const sendMessage = vi.fn();
let userData: string;
let folder: string;

beforeEach(() => {
  userData = createTempDirectory();
  folder = createTempDirectory();
  writeFiles(folder, 'a.pdf', 'b.pdf');
  vi.spyOn(app, 'getPath').mockReturnValue(userData);
  vi.spyOn(net, 'isOnline').mockReturnValue(true);
});

/** Document sync for a session with this answer to upload tickets. */
function start(answerTickets: (request: UploadTicketsRequest) => Response, others: Partial<Session> = {}) {
  const fetch = async (_url: unknown, init?: RequestInit) =>
    init?.method === 'GET' ? Response.json([]) : answerTickets(JSON.parse(`${init?.body}`));
  vi.spyOn(session, 'fromPartition').mockReturnValue({ ...others, fetch } as Session);
  const scanning = createScanning({ settings: productionSettings });
  onTestFinished(() => scanning.dispose());
  return createDocumentSync({
    ...scanning.services,
    settings: productionSettings,
    configService: createTestConfig(),
    i18nService: { translate: (key) => key },
    authService: { tryReauthWithTokenFromVault: async () => {} },
    errorReporter: { sendMessage },
    projectService: { getProjectId: () => PROJECT },
    windowManager: { getWorkspaceWindows: () => [], getProjectPathForWindow: () => null },
  });
}

test('what it knows is kept, and what failed for good is reported when the application ends', async () => {
  const { services, dispose } = start(() => Response.json({}, { status: 400 }));
  const isBusy = async () => (await services.docSyncService.getAnyBusyState()).hasLocalJobs;
  await services.docSyncService.start(PROJECT, folder);
  await expect.poll(isBusy).toBe(true);
  await expect.poll(isBusy).toBe(false);
  expect(sendMessage).not.toHaveBeenCalled();
  // Where it can't keep what it knows, it reads everything anew the next time.
  expect(globSync(`doc-sync/*/proj_${PROJECT}.db`, { cwd: userData })).toHaveLength(1);

  await dispose();
  expect(sendMessage.mock.calls).toMatchObject([
    [expect.stringContaining('TicketFailed'), { extra: { fileCount: 2 } }],
  ]);
  await services.docSyncService.start(PROJECT, join(folder, 'again'));
  expect(await services.docSyncService.getAnyBusyState()).toEqual({ isScanning: false, hasLocalJobs: false });
});

test("files go by the system's proxy, as everything else does", async () => {
  const received: string[] = [];
  const proxy = createServer((request, response) => {
    received.push(`${request.url}`);
    request.resume().on('end', () => response.writeHead(204).end());
  });
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void proxy.close());
  const presignedUrl = 'http://storage.example/bucket';
  const giveTickets = ({ documents }: UploadTicketsRequest) => {
    const results = documents.map(({ md5_hash }) => ({
      success: true,
      md5_hash,
      presigned_url: presignedUrl,
      upload_fields: {},
      status: 'PENDING' as const,
    }));
    return Response.json({ results } satisfies UploadTicketsAnswer);
  };
  const { services, dispose } = start(giveTickets, {
    resolveProxy: async () => `PROXY 127.0.0.1:${(proxy.address() as AddressInfo).port}`,
  });
  await services.docSyncService.start(PROJECT, folder);
  await expect.poll(() => received).toEqual([presignedUrl, presignedUrl]);
  await dispose();
});
