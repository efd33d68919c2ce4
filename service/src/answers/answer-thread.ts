import { deserialize } from 'node:v8';
import { workerData } from 'node:worker_threads';
import { openAnswerIndex } from './answer-index.ts';
import type { AnswerPart, Question } from './types.ts';

const index = openAnswerIndex(workerData.folder);

export function add({ documentId, entry }: { documentId: number; entry: Uint8Array }): void {
  index.add(documentId, deserialize(entry));
}

export function answer(question: Question): AnswerPart[] {
  return [...index.answer(question)];
}
