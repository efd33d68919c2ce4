import { onTestFinished, test, vi } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import type { UploadTicketsRequest } from '#shared/service-api/documents.ts';
import { diagnosticsLogger } from '../../core/diagnostics/logger.ts';
import { startTestSync } from './testing/start-sync.ts';
import { writeFiles } from './testing/write-files.ts';

const unreachableStorage = { success: true, presigned_url: 'http://127.0.0.1:1/', upload_fields: {} };

test('uploads keep to the pace that the environment sets', async () => {
  vi.stubEnv('TORVAN_DOC_SYNC_TICKET_BATCH_SIZE', '7');
  vi.stubEnv('TORVAN_DOC_SYNC_UPLOAD_MAX_FILES', '3');
  onTestFinished(() => void vi.unstubAllEnvs());
  const payloads: Record<string, unknown>[] = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation(({ payload }) => void payloads.push(Object(payload)));

  const folder = createTempDirectory();
  writeFiles(folder, 'a.txt');
  const sync = startTestSync({
    apiBaseUrl: 'http://service',
    userDataPath: createTempDirectory(),
    fetch: async (_url, { body }) => {
      if (!body) return Response.json([]);
      const { documents }: UploadTicketsRequest = JSON.parse(`${body}`);
      return Response.json({
        results: documents.map(({ md5_hash }) => ({ ...unreachableStorage, md5_hash })),
      });
    },
  });
  onTestFinished(() => sync.close());
  await sync.service.start(1, folder);
  await vi.waitUntil(() => payloads.some(({ batchSize }) => batchSize === 7), { timeout: 30_000 });
  await vi.waitUntil(() => payloads.some(({ configuredMaxConcurrent: max }) => max === 3), {
    timeout: 30_000,
  });
});
