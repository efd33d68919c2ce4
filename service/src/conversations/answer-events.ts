import { setTimeout as delay } from 'node:timers/promises';
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Citation, Message } from '#shared/service-api/conversations.ts';
import type { RunEvent, RunRequest } from '#shared/service-api/runs.ts';
import { asMarkdown, languageOf } from '../answers/answer-text.ts';
import type { AnswerIndex, AnswerPart, Question } from '../answers/types.ts';
import type { ArtifactStore } from '../artifacts/artifact-store.ts';
import type { DocumentReader } from '../documents/document-reader.ts';
import type { DocumentStore } from '../documents/document-store.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import { type CanvasNeeds, canvasEvents } from './canvas-events.ts';
import { findUnclear, readDialogue } from './dialogue.ts';
import { type FileNeeds, fileEvents } from './file-events.ts';
import type { ImageStore } from './image-store.ts';
import { runTexts } from './texts.ts';
import type { ToolCalls, ToolResult } from './tool-calls.ts';
import { wantedCall } from './wanted-call.ts';
import { readWish } from './wish.ts';

export interface AnswerNeeds extends FileNeeds, CanvasNeeds {
  documents: DocumentStore;
  images: ImageStore;
  files: StoredFiles;
  reader: DocumentReader;
  index: AnswerIndex;
  settings: ServiceSettings;
  artifactStore: ArtifactStore;
  toolCalls: ToolCalls;
  /**
   * Schedules what a question wants done again and again: answers when, in words, null when that can't be, and
   * undefined for any other question.
   */
  scheduleAsked(turn: Turn, language: LanguageCode): string | null | undefined;
}

export interface Turn {
  taskId: string;
  conversationId: number;
  projectId: number;
  request: RunRequest;
  /** What was said before. */
  earlier: readonly Message[];
  /** Whether somebody is there to be asked. */
  isAttended: boolean;
}

/** What clients see of an answer while it comes about. */
export async function* answerEvents(
  needs: AnswerNeeds,
  turn: Turn,
  signal: AbortSignal,
): AsyncGenerator<RunEvent> {
  for await (const event of unpacedEvents(needs, turn, signal)) {
    if (typeof event === 'string') yield* paced(event, needs.settings.wordDelayMs, signal);
    else yield event;
  }
}

/** Texts stand for the words of the answer. */
async function* unpacedEvents(
  needs: AnswerNeeds,
  turn: Turn,
  signal: AbortSignal,
): AsyncGenerator<RunEvent | string> {
  const { taskId, conversationId, projectId, request, earlier, isAttended } = turn;
  const { documents, artifactStore } = needs;
  const context = yield* readContext(needs, request, signal);
  const { question, replies } = readDialogue(earlier, request.content);
  const language = languageOf({ question, language: request.language });
  const texts = runTexts[language];

  const call = isAttended && wantedCall(question, request.client_tools);
  if (call) {
    const { id, result } = needs.toolCalls.begin(taskId, signal);
    yield { type: 'tool_call', task_id: taskId, conversation_id: conversationId, call_id: id, ...call };
    yield describeResult(await result, texts);
    return;
  }

  const schedule = isAttended ? needs.scheduleAsked(turn, language) : undefined;
  if (schedule !== undefined) {
    yield schedule === null ? texts.jobRefused : texts.jobAdded(schedule);
    return;
  }

  const readable = documents.readable(projectId);
  const tagged = readable.filter((id) => request.files.includes(id));
  const candidates = request.files.length > 0 ? tagged : readable;
  const isFirst = earlier.length === 0;
  const unclear =
    isAttended &&
    !context &&
    replies.length === 0 &&
    findUnclear(question, isFirst, () => documents.names(candidates));
  if (unclear) {
    yield texts[unclear.reason];
    yield { type: 'ask_user', ask_user: { options: unclear.options, accepts_text: true } };
    return;
  }

  const chosen =
    replies.length > 0 ? documents.names(candidates).filter(({ name }) => replies.includes(name)) : [];
  const documentIds = chosen.length > 0 ? chosen.map(({ id }) => id) : candidates;
  const said = chosen.length > 0 ? question : [question, ...replies].join(' ');
  const { about, file, draft } = readWish(said, request.instructions, artifactStore.latest(conversationId));
  const makesSomething = file !== undefined || draft !== undefined;

  const citations: Citation[] = [];
  if (about || !file?.earlier) {
    const wanted = about || lastQuestion(earlier);
    const found = yield* search(needs, {
      question: wanted,
      context,
      language: request.language,
      documentIds,
    });
    for (const part of found) {
      if (part.type === 'citations') {
        citations.push(...part.citations);
        yield { type: 'citations', search_results: part.citations };
      } else if (citations.length > 0 || !makesSomething || tagged.length === 0) yield part.text;
    }
    if (citations.length > 0 && makesSomething) yield '\n\n';
  }

  // Documents that were named are used as a whole where no passage stands out.
  const sources =
    citations.length > 0
      ? citations.map((citation) => ({ documentId: citation.document_id, citation }))
      : tagged.map((documentId) => ({ documentId }));
  if (file && (file.earlier || sources.length > 0)) {
    yield* fileEvents(needs, { taskId, conversationId, asked: file, sources, texts }, signal);
  }
  if (draft && sources.length > 0) {
    const order = {
      taskId,
      conversationId,
      title: draft.title,
      sources,
      pauseMs: needs.settings.wordDelayMs,
    };
    yield* canvasEvents(needs, order, signal);
    yield texts.draftWritten(asMarkdown(draft.title));
  }
}

function* search({ index }: AnswerNeeds, question: Question): Generator<RunEvent, AnswerPart[]> {
  const activity = { type: 'activity', id: 'search', tool: 'search_content' } as const;
  yield { ...activity, status: 'running' };
  const found = [...index.answer(question)];
  yield { ...activity, status: 'completed' };
  return found;
}

function lastQuestion(earlier: readonly Message[]): string {
  return earlier.findLast(({ role }) => role === 'user')?.content ?? '';
}

/** What the tool tells of itself, where it does. */
function describeResult({ ok, result, error }: ToolResult, texts: (typeof runTexts)['en']): string {
  const told = ok ? (read(result, 'done') ?? read(result, 'title')) : read(error, 'message');
  return [ok ? texts.done : texts.notDone, ...(told ? [asMarkdown(told)] : [])].join('\n\n');
}

function read(record: unknown, field: string): string | undefined {
  const value = record instanceof Object && field in record && (record as Record<string, unknown>)[field];
  return typeof value === 'string' && value ? value : undefined;
}

/** The marked passage and the words of attached images. */
async function* readContext(
  needs: AnswerNeeds,
  request: RunRequest,
  signal: AbortSignal,
): AsyncGenerator<RunEvent, string> {
  const context = [request.selected_content ?? ''];
  for (const id of request.images) {
    const activity = { type: 'activity', id, tool: 'view_file' } as const;
    yield { ...activity, status: 'running' };
    const text = await readImage(needs, id, signal).catch(() => undefined);
    yield { ...activity, status: text === undefined ? 'failed' : 'completed' };
    context.push(text ?? '');
  }
  return context.join('\n').trim();
}

/** Word by word, as a model would write. */
async function* paced(text: string, wordDelayMs: number, signal: AbortSignal): AsyncGenerator<RunEvent> {
  for (const [i, content] of text.split(/(?<=\s)(?=\S)/).entries()) {
    if (i > 0 && wordDelayMs > 0) await delay(wordDelayMs, undefined, { signal });
    yield { type: 'delta', content };
  }
}

async function readImage(
  { images, files, reader }: AnswerNeeds,
  id: string,
  signal: AbortSignal,
): Promise<string> {
  const image = images.byId(id);
  if (!image) throw new Error('No such image');
  await using work = await files.workFolder();
  const { filename, content_type: contentType } = image;
  const file = { path: files.image(id), filename, contentType, workDir: work.path };
  return await reader.readText(file, signal);
}
