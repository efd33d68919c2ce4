import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import {
  ActiveHashesRequest,
  DocumentListing,
  DocumentSearchAnswer,
  DocumentSearchRequest,
  RenderAnswer,
} from '#shared/service-api/documents.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import type { AnswerThreads } from '../answers/answer-threads.ts';
import { nameForms } from '../answers/language/name-forms.ts';
import { attachment } from '../http/attachment.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { idParam, readBody } from '../http/requests.ts';
import { serveStoredFile } from '../http/serve-stored-file.ts';
import { kindOf } from '../processing/document-kinds.ts';
import type { ProjectStore } from '../projects/project-store.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import type { DocumentLinks } from './document-links.ts';
import type { DocumentStore, StoredDocument } from './document-store.ts';
import type { ProcessingQueue } from './processing-queue.ts';

interface Needs {
  sessions: Sessions;
  projects: ProjectStore;
  documents: DocumentStore;
  files: StoredFiles;
  links: DocumentLinks;
  queue: ProcessingQueue;
  index: AnswerThreads;
}

export function documentRoutes({ sessions, projects, documents, files, links, queue, index }: Needs) {
  return new Hono()
    .get('/v2/projects/:project/documents', signedIn(sessions), (c) => {
      const projectId = idParam(c, 'project');
      projects.assertOwn(c.var.accountId, projectId);
      return reply(c, DocumentListing, documents.inProject(projectId));
    })

    .patch('/v2/projects/:project/documents', signedIn(sessions), async (c) => {
      const projectId = idParam(c, 'project');
      projects.assertOwn(c.var.accountId, projectId);
      const request = await readBody(c, ActiveHashesRequest);
      if ('md5_hashes' in request) documents.activate(projectId, request.md5_hashes);
      else documents.withdraw(projectId, request.gone_md5_hashes);
      return replyEmpty(c);
    })

    .post('/v2/projects/:project/documents/search', signedIn(sessions), async (c) => {
      const projectId = idParam(c, 'project');
      projects.assertOwn(c.var.accountId, projectId);
      const { about } = await readBody(c, DocumentSearchRequest);
      const found = await index.findDocuments(
        { documents: documents.read(projectId), about },
        c.req.raw.signal,
      );
      return reply(c, DocumentSearchAnswer, {
        md5_hashes: documents.hashesOf(found),
        words: nameForms(about),
        unread: documents.countUnread(projectId),
      });
    })

    .get('/v2/projects/:project/documents/:document/render', signedIn(sessions), async (c) => {
      const projectId = idParam(c, 'project');
      projects.assertOwn(c.var.accountId, projectId);
      const document = documents.findInProject(projectId, idParam(c, 'document'));
      if (document?.status !== 'COMPLETED') throw new HTTPException(404, { message: 'Nothing to show' });

      const render_url = await links.to(document.id, 'render', shownName(document));
      return reply(c, RenderAnswer, { render_url, prefer_parsed_text: false });
    })

    .post('/v2/projects/:project/documents/:document/retry', signedIn(sessions), (c) => {
      const projectId = idParam(c, 'project');
      projects.assertOwn(c.var.accountId, projectId);
      const document = documents.findInProject(projectId, idParam(c, 'document'));
      if (!document) throw new HTTPException(404, { message: 'No such document' });
      if (documents.markForNewTry(document.id)) queue.add(document.id);
      return replyEmpty(c);
    })

    .get('/storage/documents/:document/:name', async (c, next) => {
      const document = documents.byId(idParam(c, 'document'));
      if (!document || !(await links.opens(document.id, 'render', c.req.query('token'))))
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
    })

    .get('/storage/files/:document/:name', async (c) => {
      const document = documents.byId(idParam(c, 'document'));
      if (!document || !(await links.opens(document.id, 'download', c.req.query('token'))))
        throw new HTTPException(403, { message: 'Link expired' });
      c.header('Content-Disposition', attachment(document.filename));
      return serveStoredFile(c, files.document(document.id), document.content_type);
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
