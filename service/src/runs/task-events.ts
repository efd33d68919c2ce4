import type { Plan } from '#shared/service-api/conversations.ts';
import { asMarkdown } from '../answers/answer-text.ts';
import type { Said } from './turn.ts';

/** Answers several questions one after the other, and tells which of them the documents answer. */
export async function* taskEvents(
  questions: readonly string[],
  /** Tells whether there was an answer. */
  answer: (question: string, before: readonly string[]) => AsyncGenerator<Said, boolean>,
): AsyncGenerator<Said> {
  const items: Extract<Plan, { kind: 'tasks' }>['items'] = questions.map((title) => ({
    title,
    status: 'pending',
  }));
  const tell = (i: number, status: (typeof items)[number]['status']): Said => {
    items[i] = { title: questions[i] ?? '', status };
    return { type: 'plan', plan: { kind: 'tasks', items: [...items] } };
  };
  let cited = 0;
  for (const [i, question] of questions.entries()) {
    yield tell(i, 'in_progress');
    yield `${i > 0 ? '\n\n' : ''}### ${asMarkdown(question)}\n\n`;
    const before = cited;
    const isAnswered = yield* each(answer(question, questions.slice(0, i)), (said) => {
      if (typeof said === 'string') return countFrom(before, said);
      if (said.type === 'citations') cited += said.search_results.length;
      return said;
    });
    yield tell(i, isAnswered ? 'completed' : 'skipped');
  }
}

async function* each<Result>(
  said: AsyncGenerator<Said, Result>,
  change: (one: Said) => Said,
): AsyncGenerator<Said, Result> {
  for (;;) {
    const { done, value } = await said.next();
    if (done) return value;
    yield change(value);
  }
}

/** No two references of a message have the same number. */
function countFrom(before: number, text: string): string {
  return text.replace(/\[(\d+)\](?=\(cite:)/g, (_, number) => `[${Number(number) + before}]`);
}
