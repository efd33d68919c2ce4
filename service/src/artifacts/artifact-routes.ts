import { join } from 'node:path';
import { type Context, Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { ArtifactPreview } from '#shared/service-api/artifacts.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { type SignedIn, signedIn } from '../accounts/signed-in.ts';
import { attachment } from '../http/attachment.ts';
import { reply } from '../http/reply.ts';
import { idParam } from '../http/requests.ts';
import { serveStoredFile } from '../http/serve-stored-file.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import { artifactPath } from './artifact-answer.ts';
import type { ArtifactStore, StoredArtifact } from './artifact-store.ts';
import type { Artifacts } from './artifacts.ts';
import { artifactFiles, formats, shownFile } from './making/formats.ts';

interface Needs {
  sessions: Sessions;
  conversations: { assertOwn(accountId: number, id: number): void };
  artifactStore: ArtifactStore;
  artifacts: Artifacts;
  files: StoredFiles;
}

export function artifactRoutes({ sessions, conversations, artifactStore, artifacts, files }: Needs) {
  /** Other people's artifacts are not there. */
  function ownArtifact(c: Context<SignedIn>): StoredArtifact {
    const conversationId = idParam(c, 'conversation');
    conversations.assertOwn(c.var.accountId, conversationId);
    const artifact = artifactStore.byId(idParam(c, 'artifact'));
    if (artifact?.conversation_id !== conversationId || artifact.filename !== c.req.param('name'))
      throw new HTTPException(404, { message: 'No such file' });
    return artifact;
  }

  return new Hono()
    .get(`/core/llm/agent/artifacts/:conversation/:artifact/:name`, signedIn(sessions), (c) => {
      const artifact = ownArtifact(c);
      c.header('Content-Disposition', attachment(artifact.filename));
      return serveStoredFile(
        c,
        join(files.artifact(artifact), artifactFiles.file),
        formats[artifact.format].contentType,
      );
    })

    .get(`/core/llm/agent/artifact-previews/:conversation/:artifact/:name`, signedIn(sessions), (c) => {
      const artifact = ownArtifact(c);
      const { status, details } = artifacts.preview(artifact);
      const { preview: kind } = formats[artifact.format];
      const url =
        details && shownFile(artifact.format) && `${artifactPath('artifact-previews', artifact)}/file`;
      return reply(c, ArtifactPreview, { status, kind, ...details, ...(url && { [`${kind}_url`]: url }) });
    })

    .get(`/core/llm/agent/artifact-previews/:conversation/:artifact/:name/file`, signedIn(sessions), (c) => {
      const artifact = ownArtifact(c);
      const { preview, contentType } = formats[artifact.format];
      const types: Partial<Record<ArtifactPreview['kind'], string>> = {
        table: 'application/json',
        pdf: 'application/pdf',
      };
      const path = join(files.artifact(artifact), shownFile(artifact.format) ?? artifactFiles.file);
      return serveStoredFile(c, path, types[preview] ?? contentType);
    });
}
