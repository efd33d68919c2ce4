import type { Message } from '#shared/service-api/conversations.ts';
import type { Question } from './chat-runs.ts';

/**
 * Whether a conversation holds a question already, by itself or as part of an answer. `storedBefore` is the number of
 * messages that it held before the question was sent.
 */
export function holdsQuestion(
  messages: readonly Message[],
  { question_id: id, content }: Pick<Question, 'question_id' | 'content'>,
  storedBefore = Number.POSITIVE_INFINITY,
): boolean {
  return messages.some(
    ({ role, question_id, additions = [], content: said }, i) =>
      (id !== undefined && [question_id, ...additions.map((each) => each.question_id)].includes(id)) ||
      // Services that don't keep the ids are asked by the words.
      (role === 'user' && question_id === undefined && i >= storedBefore && said === content),
  );
}
