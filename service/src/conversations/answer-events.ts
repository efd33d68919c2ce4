import { setTimeout as delay } from 'node:timers/promises';
import type { RunEvent, RunRequest } from '#shared/service-api/runs.ts';
import type { AnswerThreads } from '../answers/answer-threads.ts';
import type { DocumentReader } from '../documents/document-reader.ts';
import type { DocumentStore } from '../documents/document-store.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import type { ImageStore } from './image-store.ts';

export interface AnswerNeeds {
  documents: DocumentStore;
  images: ImageStore;
  files: StoredFiles;
  reader: DocumentReader;
  index: AnswerThreads;
  settings: ServiceSettings;
}

/** What clients see of an answer while it comes about. */
export async function* answerEvents(
  needs: AnswerNeeds,
  projectId: number,
  request: RunRequest,
  signal: AbortSignal,
): AsyncGenerator<RunEvent> {
  const context = [request.selected_content ?? ''];
  for (const id of request.images) {
    const activity = { type: 'activity', id, tool: 'view_file' } as const;
    yield { ...activity, status: 'running' };
    const text = await readImage(needs, id, signal).catch(() => undefined);
    yield { ...activity, status: text === undefined ? 'failed' : 'completed' };
    context.push(text ?? '');
  }

  const search = { type: 'activity', id: 'search', tool: 'search_content' } as const;
  yield { ...search, status: 'running' };
  const readable = needs.documents.readable(projectId);
  const question = {
    question: request.content,
    context: context.join('\n').trim(),
    language: request.language,
    documentIds: request.files.length > 0 ? readable.filter((id) => request.files.includes(id)) : readable,
  };
  const answer = await needs.index.answer(question, signal);
  yield { ...search, status: 'completed' };
  for (const part of answer) {
    if (part.type === 'citations') yield { type: 'citations', search_results: part.citations };
    else yield* paced(part.text, needs.settings.wordDelayMs, signal);
  }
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
