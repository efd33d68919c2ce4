import { randomUUID } from 'node:crypto';
import type { Citation } from '#shared/service-api/conversations.ts';
import type { ReadResponse, RowsResponse } from '#shared/service-api/tool-responses.ts';
import type { AnswerThreads } from '../answers/answer-threads.ts';
import { type ReadSection, sectionOf } from '../answers/read-section.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import type { ResponseStore } from '../tool-responses/response-store.ts';
import type { Said, Turn } from './turn.ts';

export interface ReadingNeeds {
  files: StoredFiles;
  index: AnswerThreads;
  responses: ResponseStore;
  print(line: string): void;
}

/** Of an answer that rests on more places only so many are shown. */
const MAX_READ = 5;

/** Tells which sections of documents the answer was taken from. */
export async function* readingEvents(
  { files, index, responses, print }: ReadingNeeds,
  { conversationId }: Turn,
  citations: readonly Citation[],
  signal: AbortSignal,
): AsyncGenerator<Said> {
  const sections = new Map(citations.map((citation) => [sectionOf(citation.chunk_id), citation]));
  for (const [section, citation] of [...sections].slice(0, MAX_READ)) {
    const { filename = '', document_id } = citation;
    const tool = citation.cell_range ? 'query_spreadsheet' : 'read_document';
    const activity = { type: 'activity', id: randomUUID(), tool, detail: filename } as const;
    yield { ...activity, status: 'running' };
    // The index knows what the answer says, also where the file itself can't be read.
    const read = await index.readSection(section, files.document(document_id), signal).catch((error) => {
      signal.throwIfAborted();
      print(`${filename} could not be read again: ${error}`);
      return undefined;
    });
    const response = read && responses.keep(conversationId, activity.id, describeSection(filename, read));
    yield { ...activity, status: read ? 'completed' : 'failed', response };
  }
}

function describeSection(
  path: string,
  { passages, isLast, lines }: ReadSection,
): ReadResponse | RowsResponse {
  if (lines) {
    const text = lines.text.replace(/\r?\n$/, '');
    const end = lines.first + text.split('\n').length - 1;
    return { path, start: lines.first, end, more: end < lines.total, text };
  }
  const place = passages[0]?.place;
  if (place?.kind === 'cell_range') {
    const { sheet_name: sheet, row_start: start } = place.range;
    return { path, sheet, start, more: !isLast, rows: passages.map(({ text, quotes = [text] }) => quotes) };
  }
  const text = passages.map((passage) => passage.text).join('\n');
  return { path, page: passages[0]?.pageNumber, more: !isLast, text };
}
