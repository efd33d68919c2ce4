import type { AnswerMode } from '#shared/service-api/conversations.ts';

/** How much is looked through for an answer. */
interface Effort {
  /** So many sections are looked at closely. */
  candidates: number;
  /** A question is put in several ways: only in the first, until one finds an answer, or in all to miss nothing. */
  wordings: 'first' | 'until_sure' | 'all';
}

/** `npm run bench -- answer-modes` shows how long each takes beside `standard`. */
export const efforts: Record<AnswerMode, Effort> = {
  fast: { candidates: 30, wordings: 'first' },
  standard: { candidates: 100, wordings: 'until_sure' },
  thorough: { candidates: 100, wordings: 'all' },
  deep: { candidates: 300, wordings: 'all' },
};
