import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';
import { ActiveHashesRequest, DocumentListing, RenderAnswer } from '#shared/service-api/documents.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { idParam, readBody } from '../http/requests.ts';
import { kindOf } from '../processing/document-kinds.ts';
import type { ProjectStore } from '../projects/project-store.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import type { Tokens } from '../storage/tokens.ts';
import type { DocumentStore, StoredDocument } from './document-store.ts';

interface Needs {
  sessions: Sessions;
  projects: ProjectStore;
  documents: DocumentStore;
  files: StoredFiles;
  tokens: Tokens;
  settings: ServiceSettings;
  /** Where clients reach the service. */
  address: string;
}

const RenderContent = z.object({ document: z.number() });

export function documentRoutes({ sessions, projects, documents, files, tokens, settings, address }: Needs) {
  return new Hono()
    .get('/v2/projects/:project/documents', signedIn(sessions), (c) => {
      const projectId = idParam(c, 'project');
      projects.assertOwn(c.var.accountId, projectId);
      return reply(c, DocumentListing, documents.inProject(projectId));
    })

    .patch('/v2/projects/:project/documents', signedIn(sessions), async (c) => {
      const projectId = idParam(c, 'project');
      projects.assertOwn(c.var.accountId, projectId);
      documents.activate(projectId, (await readBody(c, ActiveHashesRequest)).md5_hashes);
      return replyEmpty(c);
    })

    .get('/v2/projects/:project/documents/:document/render', signedIn(sessions), async (c) => {
      const projectId = idParam(c, 'project');
      projects.assertOwn(c.var.accountId, projectId);
      const document = documents.findInProject(projectId, idParam(c, 'document'));
      if (document?.status !== 'COMPLETED') throw new HTTPException(404, { message: 'Nothing to show' });

      const token = await tokens.issue('render', { document: document.id }, settings.renderLinkSeconds);
      return reply(c, RenderAnswer, {
        render_url: `${address}/storage/documents/${document.id}/${shownName(document)}?token=${token}`,
        prefer_parsed_text: false,
      });
    })

    .get('/storage/documents/:document/:name', async (c, next) => {
      // The link alone opens the file: viewers fetch it without cookies.
      const content = await tokens.read('render', RenderContent, c.req.query('token'));
      const document = documents.byId(idParam(c, 'document'));
      if (!document || content?.document !== document.id)
        throw new HTTPException(403, { message: 'Link expired' });

      const etag = `"${document.md5_hash}"`;
      c.header('ETag', etag);
      c.header('Accept-Ranges', 'bytes');
      if (c.req.header('If-None-Match') === etag) return c.body(null, 304);
      // What people upload must not act with the rights of a page of the service.
      c.header('Content-Security-Policy', 'sandbox');
      const path = document.has_rendered_pdf ? files.renderedPdf(document.id) : files.document(document.id);
      const type = document.has_rendered_pdf ? 'application/pdf' : document.content_type;
      return serveStatic({ path, onFound: () => c.header('Content-Type', type) })(c, next);
    });
}

/** Its ending tells viewers what they will get; of workbooks and images they know the commonest only. */
function shownName({ filename, content_type, has_rendered_pdf }: StoredDocument): string {
  if (has_rendered_pdf) return 'document.pdf';
  const ending = /\.[a-z0-9]+$/i.exec(filename)?.[0].toLowerCase() ?? '';
  const kind = kindOf(filename, content_type);
  if (kind === 'workbook' && !/^\.xls[xb]?$/.test(ending)) return 'document.xlsx';
  if (kind === 'image' && !/^\.(png|jpe?g)$/.test(ending)) return 'document.png';
  return `document${ending}`;
}
