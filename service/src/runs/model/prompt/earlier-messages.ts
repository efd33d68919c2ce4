import type { Message } from '#shared/service-api/conversations.ts';
import { onlyVisible } from '../../../canvases/markdown/only-visible.ts';
import type { Prompt } from '../server/types.ts';
import type { Material } from './material.ts';
import type { ShownPassages } from './shown-passages.ts';

/** So many letters of earlier messages are told. */
const MAX_EARLIER = 24_000;

interface Told {
  material: Material;
  passages: ShownPassages;
}

/** How a long conversation began, and its latest questions with their answers: what was agreed at first still counts. */
export function tellEarlier(earlier: readonly Message[], told: Told): Prompt {
  const messages = earlier.flatMap((message) => tellAgain(message, told));
  let start = messages.length;
  for (let room = MAX_EARLIER; start > 2 && room > 0; start -= 2)
    room -= JSON.stringify(messages.slice(start - 2, start)).length;
  return [...messages.slice(0, 2), ...messages.slice(Math.max(start, 2))];
}

/** Some models take nothing but questions and answers in turn. What a job asked may be in the words of a misled model. */
function tellAgain(
  { role, content, search_results, scheduled_job: job }: Message,
  { passages, material }: Told,
): Prompt {
  const text =
    role === 'user' ? content : passages.tellAgain(onlyVisible(content), search_results) || '(stopped)';
  const question: Prompt = job
    ? [{ role: 'user', content: [{ type: 'text', text: material.of('a scheduled job', job.prompt) }] }]
    : [];
  return [...question, { role, content: [{ type: 'text', text }] }];
}
