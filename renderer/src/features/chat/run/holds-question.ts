import type { Message } from '#shared/service-api/conversations.ts';
import type { Question } from './chat-runs.ts';

/**
 * Whether a conversation already contains a question, as a message of its own or as an addition to an answer.
 * `storedBefore` is the number of messages before the question was sent.
 */
export function holdsQuestion(
  messages: readonly Message[],
  { question_id: id, content }: Pick<Question, 'question_id' | 'content'>,
  storedBefore = Number.POSITIVE_INFINITY,
): boolean {
  return messages.some(
    ({ role, question_id, additions = [], content: said }, i) =>
      (id !== undefined && [question_id, ...additions.map((each) => each.question_id)].includes(id)) ||
      // For services that don't store the ids, the text is compared.
      (role === 'user' && question_id === undefined && i >= storedBefore && said === content),
  );
}
