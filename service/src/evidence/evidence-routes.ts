import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import type { Citation, CitedPlace } from '#shared/service-api/conversations.ts';
import { Evidence, EvidenceQuery, type Excerpt } from '#shared/service-api/evidence.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import type { AnswerThreads } from '../answers/answer-threads.ts';
import type { ConversationStore } from '../conversations/conversation-store.ts';
import type { DocumentReader } from '../documents/document-reader.ts';
import type { DocumentStore, StoredDocument } from '../documents/document-store.ts';
import { reply } from '../http/reply.ts';
import { idParam, readQuery } from '../http/requests.ts';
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
  const { sessions, conversations, documents } = needs;
  return new Hono().get(
    '/core/conversations/:conversation/evidence/:reference',
    signedIn(sessions),
    async (c) => {
      const conversationId = idParam(c, 'conversation');
      conversations.assertOwn(c.var.accountId, conversationId);
      const citation = conversations.citation(conversationId, c.req.param('reference'));
      const document = citation && documents.byId(citation.document_id);
      if (!document) throw new HTTPException(404, { message: 'No such reference' });
      const query = readQuery(c, EvidenceQuery);
      const place = citation.places ? citation.places[query.place] : citation;
      if (!place) throw new HTTPException(404, { message: 'No such place' });
      return reply(c, Evidence, {
        citation,
        filename: document.filename,
        ...documents.originIn(conversations.projectOf(conversationId), document.id),
        excerpt: await readAgain(needs, document, { citation, place, reach: query.reach }, c.req.raw.signal),
      });
    },
  );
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
