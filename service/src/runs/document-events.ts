import type { Citation } from '#shared/service-api/conversations.ts';
import type { AnswerThreads } from '../answers/answer-threads.ts';
import { type DocumentList, NO_DOCUMENTS, type Question } from '../answers/types.ts';
import type { ArtifactStore } from '../artifacts/artifact-store.ts';
import type { Sources } from '../artifacts/artifacts.ts';
import type { DocumentStore } from '../documents/document-store.ts';
import { type CanvasNeeds, canvasEvents } from './canvas-events.ts';
import { type FileNeeds, fileEvents } from './file-events.ts';
import type { Dialogue } from './question/dialogue.ts';
import { readWish, withoutCanvas } from './question/wish.ts';
import type { RunTexts } from './texts.ts';
import type { Said, Turn } from './turn.ts';

export interface DocumentNeeds extends FileNeeds, CanvasNeeds {
  documents: DocumentStore;
  index: AnswerThreads;
  artifactStore: ArtifactStore;
}

export interface AskedDocuments extends Dialogue {
  context: string;
  /** Where the answer may come from. */
  candidates: DocumentList;
  texts: RunTexts;
}

/** Answers out of the documents, and makes a file or a canvas of what is found where one is asked for. */
export async function* documentEvents(
  needs: DocumentNeeds,
  turn: Turn,
  { question, replies, context, candidates, texts }: AskedDocuments,
  signal: AbortSignal,
): AsyncGenerator<Said> {
  const { conversationId, projectId, request, earlier } = turn;
  const chosen = replies.length > 0 ? await needs.index.withNames(candidates, replies, signal) : NO_DOCUMENTS;
  const isChosen = chosen !== NO_DOCUMENTS;
  const said = isChosen ? question : [question, ...replies].join(' ');
  const latest = needs.artifactStore.latest(conversationId);
  const wish = readWish(said, request.instructions, latest);
  const { about, file, draft } = request.shows_canvases ? wish : withoutCanvas(wish);

  /** The documents that the user named. */
  const tagged: number[] = request.files.length > 0 ? JSON.parse(candidates) : [];
  const asked = earlier.filter(({ role }) => role === 'user').map(({ content }) => content);
  let citations: Citation[] = [];
  if (about || !file?.earlier) {
    const search = {
      question: about || (asked.at(-1) ?? ''),
      context,
      earlierQuestions: asked,
      language: request.language,
      documents: isChosen ? chosen : candidates,
      namesDocuments: isChosen,
      unread: needs.documents.countUnread(projectId, request.files),
    };
    // Named documents are made into something as a whole where no passage stands out.
    citations = yield* quote(needs.index, search, (!file && !draft) || tagged.length === 0, signal);
  }
  const sources: Sources =
    citations.length > 0
      ? citations.map((citation) => ({ documentId: citation.document_id, citation }))
      : tagged.map((documentId) => ({ documentId }));
  if ((!file && !draft) || (sources.length === 0 && !file?.earlier)) return;
  if (citations.length > 0) yield '\n\n';
  if (file) yield* fileEvents(needs, turn, { asked: file, sources, texts }, signal);
  if (draft) yield* canvasEvents(needs, turn, { title: draft.title, sources, texts }, signal);
}

/** Says what the documents tell about something, and answers it as plain texts. */
export async function* quoteDocuments(
  { documents, index }: DocumentNeeds,
  { projectId, request }: Turn,
  about: string,
  signal: AbortSignal,
): AsyncGenerator<Said, string[]> {
  const search = {
    question: about,
    context: '',
    earlierQuestions: [],
    language: request.language,
    documents: documents.readable(projectId, request.files),
    unread: documents.countUnread(projectId, request.files),
  };
  const citations = yield* quote(index, search, true, signal);
  yield '\n\n';
  return citations.map(({ highlight_quotes }) => highlight_quotes.join(', '));
}

/** Yields what the documents say, with its citations, which it also answers. */
async function* quote(
  index: AnswerThreads,
  question: Question,
  saysWhenNothingIsFound: boolean,
  signal: AbortSignal,
): AsyncGenerator<Said, Citation[]> {
  const activity = { type: 'activity', id: 'search', tool: 'search_content' } as const;
  yield { ...activity, status: 'running' };
  const found = await index.answer(question, signal);
  yield { ...activity, status: 'completed' };
  const citations = found.flatMap((part) => (part.type === 'citations' ? part.citations : []));
  if (citations.length > 0) yield { type: 'citations', search_results: citations };
  if (citations.length > 0 || saysWhenNothingIsFound) {
    for (const part of found) if (part.type === 'text') yield part.text;
  }
  return citations;
}
