import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import type { Citation, CitedPlace } from '#shared/service-api/conversations.ts';
import { Evidence, EvidenceQuery, type Excerpt, type PagePicture } from '#shared/service-api/evidence.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import type { AnswerThreads } from '../answers/answer-threads.ts';
import type { ConversationStore } from '../conversations/conversation-store.ts';
import type { DocumentReader } from '../documents/document-reader.ts';
import type { DocumentStore, StoredDocument } from '../documents/document-store.ts';
import { reply } from '../http/reply.ts';
import { idParam, readQuery } from '../http/requests.ts';
import { serveStoredFile } from '../http/serve-stored-file.ts';
import { kindOf } from '../processing/document-kinds.ts';
import { excerptPage } from '../processing/excerpts/excerpts.ts';
import type { StoredFiles } from '../storage/stored-files.ts';

interface Needs {
  sessions: Sessions;
  conversations: ConversationStore;
  documents: DocumentStore;
  files: StoredFiles;
  reader: DocumentReader;
  index: AnswerThreads;
}

/**
 * Shows what references rest on. Documents stay in the service when they have left their projects, so each is read
 * again, as it was cited, when somebody asks. Whoever lets documents be deleted has to keep the cited ones.
 */
export function evidenceRoutes(needs: Needs) {
  const { sessions, conversations, documents, files, reader } = needs;
  const path = '/core/conversations/:conversation/evidence/:reference';

  function cited(accountId: number, conversationId: number, reference: string) {
    conversations.assertOwn(accountId, conversationId);
    const citation = conversations.citation(conversationId, reference);
    const document = citation && documents.byId(citation.document_id);
    if (!document) throw new HTTPException(404, { message: 'No such reference' });
    return { citation, document };
  }

  return new Hono()
    .get(path, signedIn(sessions), async (c) => {
      const conversationId = idParam(c, 'conversation');
      const { citation, document } = cited(c.var.accountId, conversationId, c.req.param('reference'));
      const query = readQuery(c, EvidenceQuery);
      const place = citation.places ? citation.places[query.place] : citation;
      if (!place) throw new HTTPException(404, { message: 'No such place' });
      const { signal } = c.req.raw;
      const pdf = query.pages ? pdfOf(files, document) : undefined;
      return reply(c, Evidence, {
        citation,
        filename: document.filename,
        ...documents.originIn(conversations.projectOf(conversationId), document.id),
        excerpt: await readAgain(needs, document, { citation, place, reach: query.reach }, signal),
        ...(pdf && { pages: await findPages(needs, pdf, citation, c.req.path, signal) }),
      });
    })

    .get(`${path}/pages/:page`, signedIn(sessions), async (c) => {
      const { citation, document } = cited(
        c.var.accountId,
        idParam(c, 'conversation'),
        c.req.param('reference'),
      );
      const pageNumber = idParam(c, 'page');
      const pdf = pdfOf(files, document);
      if (!pdf || !placesOf(citation).some(({ page_number }) => page_number === pageNumber))
        throw new HTTPException(404, { message: 'No such page' });
      const picture = files.pagePicture(document.id, pageNumber);
      if (!existsSync(picture)) {
        await using work = await files.workFolder();
        const target = join(work.path, 'page.png');
        await reader.drawPdfPage({ path: pdf, pageNumber, target }, c.req.raw.signal);
        await files.keep(target, picture);
      }
      return serveStoredFile(c, picture, 'image/png');
    });
}

const placesOf = (citation: Citation) => citation.places ?? [citation];

/** The path of the PDF that shows the document, if one does. */
function pdfOf(files: StoredFiles, document: StoredDocument): string | undefined {
  if (document.has_rendered_pdf) return files.renderedPdf(document.id);
  const isPdf = kindOf(document.filename, document.content_type) === 'pdf';
  return isPdf ? files.document(document.id) : undefined;
}

/** They are drawn when somebody looks at them, out of the version that was cited. */
async function findPages(
  { reader }: Needs,
  pdf: string,
  citation: Citation,
  address: string,
  signal: AbortSignal,
): Promise<PagePicture[]> {
  try {
    const pages = await reader.findOnPages({ path: pdf, places: placesOf(citation) }, signal);
    return pages.map((page) => ({ ...page, image_url: `${address}/pages/${page.page_number}` }));
  } catch {
    // What was read on them is known all the same.
    signal.throwIfAborted();
    return [];
  }
}

interface Wanted {
  citation: Citation;
  place: CitedPlace;
  reach: number;
}

async function readAgain(
  { files, reader, index }: Needs,
  { id, filename, content_type: contentType }: StoredDocument,
  { citation, place, reach }: Wanted,
  signal: AbortSignal,
): Promise<Excerpt | null> {
  if (place.text_ranges || place.cell_range) {
    const file = { path: files.document(id), filename, contentType };
    return await reader.readExcerpt({ file, place, places: citation.places, reach }, signal);
  }
  return excerptPage(await index.passagesOn(id, place.page_number, signal), place.highlight_quotes, reach);
}
