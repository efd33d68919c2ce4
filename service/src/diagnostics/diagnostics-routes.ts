import { createWriteStream } from 'node:fs';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { HttpBindings } from '@hono/node-server';
import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';
import {
  CollectionRequestAnswer,
  CompleteUploadAnswer,
  CompleteUploadRequest,
  PresignAnswer,
  PresignRequest,
} from '#shared/service-api/diagnostics.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import type { Tokens } from '../storage/tokens.ts';
import type { DiagnosticsStore } from './diagnostics-store.ts';

interface Needs {
  sessions: Sessions;
  diagnostics: DiagnosticsStore;
  files: StoredFiles;
  tokens: Tokens;
  settings: ServiceSettings;
  /** Where clients reach the service. */
  address: string;
}

const TargetContent = z.object({ key: z.string(), bytes: z.number() });
const FILE_NAME = /^\w[\w.-]*$/;

export function diagnosticsRoutes({ sessions, diagnostics, files, tokens, settings, address }: Needs) {
  return new Hono<{ Bindings: HttpBindings }>()
    .get('/core/diagnostics/collection-request', signedIn(sessions), (c) =>
      reply(c, CollectionRequestAnswer, { shouldCollect: diagnostics.isRequested(c.var.accountId) }),
    )

    .post('/core/diagnostics/uploads/presign', signedIn(sessions), async (c) => {
      const request = await readBody(c, PresignRequest);
      if (!request.files.every(({ name }) => FILE_NAME.test(name))) {
        throw new HTTPException(422, { message: 'Not a plain file name' });
      }
      const uploadPrefix = diagnostics.announce(c.var.accountId, request);
      const targets = request.files.map(async ({ name: fileName, bytes }) => {
        const key = `${uploadPrefix}/${fileName}`;
        const token = await tokens.issue('diagnostics', { key, bytes }, settings.uploadTicketSeconds);
        return { fileName, objectKey: key, uploadUrl: `${address}/storage/diagnostics?token=${token}` };
      });
      return reply(c, PresignAnswer, { uploadPrefix, targets: await Promise.all(targets) });
    })

    .put('/storage/diagnostics', async (c) => {
      const target = await tokens.read('diagnostics', TargetContent, c.req.query('token'));
      if (!target) throw new HTTPException(403, { message: 'This address has expired' });
      await using work = await files.workFolder();
      const path = join(work.path, 'upload');
      const sentBytes = await saveBeginning(c.env.incoming, path, target.bytes);
      if (sentBytes > target.bytes) throw new HTTPException(413, { message: 'Larger than announced' });
      await files.keep(path, files.diagnostics(target.key));
      return replyEmpty(c);
    })

    .post('/core/diagnostics/uploads/complete', signedIn(sessions), async (c) => {
      const error = await diagnostics.complete(c.var.accountId, await readBody(c, CompleteUploadRequest));
      return reply(c, CompleteUploadAnswer, { ok: error === undefined, error });
    });
}

/** Writes no more than `limit` bytes to disk, and answers how many there were. */
async function saveBeginning(content: Readable, path: string, limit: number): Promise<number> {
  let bytes = 0;
  // Read to its end all the same, so that the client gets to see the answer.
  const beginning = async function* (chunks: AsyncIterable<Buffer>) {
    for await (const chunk of chunks) {
      bytes += chunk.length;
      if (bytes <= limit) yield chunk;
    }
  };
  await pipeline(content, beginning, createWriteStream(path));
  return bytes;
}
