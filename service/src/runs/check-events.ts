import { randomUUID } from 'node:crypto';
import type { AnswerMode, AnswerPhase, Citation, CitedPlace } from '#shared/service-api/conversations.ts';
import type { DocumentReader } from '../documents/document-reader.ts';
import type { DocumentStore } from '../documents/document-store.ts';
import { holdsNumbers, holdsQuote } from '../processing/excerpts/compare-quotes.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import type { ResponseStore } from '../tool-responses/response-store.ts';
import type { Said, Turn } from './turn.ts';

export interface CheckNeeds {
  documents: DocumentStore;
  files: StoredFiles;
  reader: DocumentReader;
  responses: ResponseStore;
}

type Check = (found: string, quote: string) => boolean;

/** What each looks for, in the text that stands at the cited place. */
const checks: Partial<Record<AnswerPhase, Check>> = { citing: holdsQuote, numcheck: holdsNumbers };

const phases: Record<AnswerMode, AnswerPhase[]> = {
  fast: [],
  standard: [],
  thorough: ['citing'],
  deep: ['citing', 'numcheck'],
};

/** Looks up again what an answer cites, as its mode wants it, and marks what could not be confirmed. */
export async function* checkEvents(
  needs: CheckNeeds,
  turn: Turn,
  citations: readonly Citation[],
  signal: AbortSignal,
): AsyncGenerator<Said, Citation[]> {
  const unconfirmed = new Set<Citation>();
  const known = new Map<Citation, readonly string[]>();
  for (const phase of citations.length > 0 ? phases[turn.request.answer_mode ?? 'standard'] : []) {
    const holds = checks[phase] as Check;
    const activity = { type: 'activity', id: randomUUID(), tool: phase, phase } as const;
    yield { ...activity, status: 'running' };
    const unread = citations.filter((citation) => !known.has(citation) || isRecognized(citation));
    await Promise.all(
      [...Map.groupBy(unread, ({ document_id }) => document_id)].map(async ([id, own]) => {
        const texts = await readAgain(needs, id, own.flatMap(placesOf), signal);
        for (const citation of own) known.set(citation, texts.splice(0, placesOf(citation).length));
      }),
    );
    const results = citations.map((citation) => {
      const found = known.get(citation) ?? [];
      const confirmed = placesOf(citation).every(({ highlight_quotes: quotes }, i) =>
        quotes.every((quote) => holds(found[i] ?? '', quote)),
      );
      if (!confirmed) unconfirmed.add(citation);
      return { document: citation.filename, quotes: citation.highlight_quotes, confirmed };
    });
    const response = needs.responses.keep(turn.conversationId, activity.id, results);
    yield { ...activity, status: 'completed', response };
  }
  return citations.map((citation) =>
    unconfirmed.has(citation) ? { ...citation, needs_check: true } : citation,
  );
}

const placesOf = (citation: Citation) => citation.places ?? [citation];

/** No two readings of a picture are the same, so that a second one tells more. */
const isRecognized = ({ highlight_strategy: strategy }: Citation) => strategy === 'image_region';

/** Nothing where the document can't be read any more. */
async function readAgain(
  { documents, files, reader }: CheckNeeds,
  documentId: number,
  places: readonly CitedPlace[],
  signal: AbortSignal,
): Promise<string[]> {
  const document = documents.byId(documentId);
  if (!document) return [];
  const { id, filename, content_type: contentType } = document;
  await using work = await files.workFolder();
  const file = { path: files.document(id), filename, contentType, workDir: work.path };
  const renderedPdf = document.has_rendered_pdf ? files.renderedPdf(id) : undefined;
  try {
    return await reader.readCited({ file, renderedPdf, places }, signal);
  } catch {
    signal.throwIfAborted();
    return [];
  }
}
