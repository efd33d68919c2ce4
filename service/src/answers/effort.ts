import type { AnswerMode } from '#shared/service-api/conversations.ts';

/** How thoroughly to search for an answer. */
interface Effort {
  /** The number of sections whose passages are compared. */
  candidates: number;
  /** Which wordings of the question to try: only the first, all until one finds an answer, or all of them. */
  wordings: 'first' | 'until_sure' | 'all';
}

/** `npm run bench -- answer-modes` shows how long each takes beside `standard`. */
export const efforts: Record<AnswerMode, Effort> = {
  fast: { candidates: 30, wordings: 'first' },
  standard: { candidates: 100, wordings: 'until_sure' },
  thorough: { candidates: 100, wordings: 'all' },
  deep: { candidates: 300, wordings: 'all' },
};
