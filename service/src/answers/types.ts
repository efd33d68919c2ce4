import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import type { SearchEntry } from './search-entry.ts';

export interface Question {
  question: string;
  /** Text that came along: a marked passage, the words of attached images. */
  context: string;
  /** What was asked just before, or nothing. */
  earlierQuestion: string;
  language: LanguageCode;
  /** Where the answer may come from. */
  documentIds: readonly number[];
  /** These very documents were asked for: where nothing in them stands out, the answer is how they begin. */
  namesDocuments?: boolean;
}

export type AnswerPart =
  /** Markdown to append; `[1](cite:<ref_id>)` refers to a citation given before. */
  | { type: 'text'; text: string }
  /** A conversation keeps the citations of all its answers, so no two may share a `ref_id`. */
  | { type: 'citations'; citations: Citation[] };

export interface AnswerIndex {
  /** Replaces what the index knows of the document. */
  add(documentId: number, entry: SearchEntry): void;
  answer(question: Question): Iterable<AnswerPart>;
  close(): void;
}
