import type { Message } from '#shared/service-api/conversations.ts';
import { onlyVisible } from '../../../canvases/markdown/only-visible.ts';
import type { Prompt } from '../server/types.ts';
import { asMaterial } from './material.ts';
import type { ShownPassages } from './shown-passages.ts';

/** In letters. */
const MAX_EARLIER = 24_000;

/** How a long conversation began, and its latest questions with their answers: what was agreed at first still counts. */
export function tellEarlier(earlier: readonly Message[], passages: ShownPassages): Prompt {
  const messages = earlier.flatMap((message) => tellAgain(message, passages));
  let start = messages.length;
  for (let room = MAX_EARLIER; start > 2 && room > 0; start -= 2)
    room -= JSON.stringify(messages.slice(start - 2, start)).length;
  return [...messages.slice(0, 2), ...messages.slice(Math.max(start, 2))];
}

function tellAgain(message: Message, passages: ShownPassages): Prompt {
  const { role, content, search_results: citations, scheduled_job: job } = message;
  const say = (speaker: Message['role'], text: string): Prompt[number] => ({
    role: speaker,
    content: [{ type: 'text', text }],
  });
  if (role === 'user') return [say(role, content)];
  // The marks of references are no Markdown.
  const answered = onlyVisible(passages.tellAgain(content, citations)).replaceAll('\\[p', '[p');
  const answer = say(role, answered || '(stopped)');
  // Some models take nothing but questions and answers in turn. A misled one may have written what the job asks.
  return job ? [say('user', asMaterial('a scheduled job', job.prompt)), answer] : [answer];
}
