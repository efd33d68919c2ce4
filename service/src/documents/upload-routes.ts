import { join } from 'node:path';
import type { HttpBindings } from '@hono/node-server';
import { Hono } from 'hono';
import { JwtTokenExpired } from 'hono/utils/jwt/types';
import { z } from 'zod';
import { UploadTicketsAnswer, UploadTicketsRequest } from '#shared/service-api/documents.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import { receiveFile, saveFile } from '../http/multipart.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { ProjectStore } from '../projects/project-store.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { Database } from '../storage/database.ts';
import type { FullDisk } from '../storage/full-disk.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import type { Tokens } from '../storage/tokens.ts';
import type { DocumentStore } from './document-store.ts';
import type { ProcessingQueue } from './processing-queue.ts';
import { accessDenied, policyExpired, storageError, storageFull } from './storage-error.ts';

const MAX_FILE_BYTES = 300 * 1024 * 1024;
const Policy = z.object({ document: z.number(), project: z.number(), md5: z.string() });

interface Needs {
  sessions: Sessions;
  database: Database;
  projects: ProjectStore;
  documents: DocumentStore;
  files: StoredFiles;
  disk: FullDisk;
  queue: ProcessingQueue;
  tokens: Tokens;
  settings: ServiceSettings;
  /** Where clients reach the service. */
  address: string;
}

export function uploadRoutes(needs: Needs) {
  const { sessions, database, projects, documents, files, disk, queue, tokens, settings, address } = needs;

  return new Hono<{ Bindings: HttpBindings }>()
    .post('/documents/upload/bulk', signedIn(sessions), async (c) => {
      const { documents: tickets } = await readBody(c, UploadTicketsRequest);
      const { accountId } = c.var;
      const linked = database.transaction(() =>
        tickets.map((ticket) => ({
          ...ticket,
          document: projects.isOwn(accountId, ticket.project_id)
            ? documents.link(accountId, ticket)
            : undefined,
        })),
      );
      for (const { document } of linked) if (document?.isNewTry) queue.add(document.id);
      const results = linked.map(async ({ md5_hash, project_id, document }) => {
        const result = { md5_hash, success: true, presigned_url: null, upload_fields: null };
        if (!document) return { ...result, success: false, status: null, error_code: 'PROJECT_NOT_FOUND' };
        const { id, status } = document;
        if (status !== 'PENDING') return { ...result, status };

        const policy = await tokens.issue(
          'upload',
          { document: id, project: project_id, md5: md5_hash },
          settings.uploadTicketSeconds,
        );
        return {
          ...result,
          status,
          presigned_url: `${address}/storage/documents`,
          upload_fields: { policy },
        };
      });
      return reply(c, UploadTicketsAnswer, { results: await Promise.all(results) });
    })

    .post('/storage/documents', async (c) => {
      // Whoever holds a policy may upload, as with object storage; no cookies are asked for.
      const refusal = await receiveFile(c.env.incoming, MAX_FILE_BYTES, async ({ content, fields }) => {
        const policy = await tokens
          .check('upload', Policy, fields.get('policy') ?? '')
          .catch((error) => (error instanceof JwtTokenExpired ? policyExpired() : accessDenied()));
        if (policy instanceof Response) return policy;

        await using work = await files.workFolder();
        const path = join(work.path, 'upload');
        const md5 = await saveFile(content, path);
        if (content.truncated) return storageError(400, 'EntityTooLarge', 'The file is too large.');
        if (md5 !== policy.md5) return storageError(400, 'BadDigest', 'The file is not the one announced.');
        await files.keep(path, files.document(policy.document));
        if (documents.markUploaded(policy.document, policy.project)) queue.add(policy.document);
        return undefined;
      }).catch((error) => {
        if (disk.isReasonOf(error)) return storageFull();
        throw error;
      });
      return refusal ?? replyEmpty(c);
    });
}
