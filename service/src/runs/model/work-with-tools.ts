import type { Addition } from '#shared/service-api/conversations.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import type { ModelSettings } from '../../settings/model-settings.ts';
import type { AnswerNeeds } from '../answer-needs.ts';
import type { Turn } from '../turn.ts';
import { AnswerWriter } from './answer-writer.ts';
import type { ModelTurn } from './model-turn.ts';
import { forgetOldStates } from './prompt/forget-old-states.ts';
import { promptFor } from './prompt/prompt.ts';
import { ShownPassages } from './prompt/shown-passages.ts';
import { askModel } from './server/ask-model.ts';
import { contextSizeOf } from './server/context-size.ts';
import { ModelFailed } from './server/failures.ts';
import { meetModel } from './server/meet-model.ts';
import { isCompacted } from './server/mend-prompt.ts';
import type { Prompt } from './server/types.ts';
import { KnownWork } from './tools/known-work.ts';
import { Toolbox } from './tools/toolbox.ts';
import { toolsFor } from './tools/tools.ts';

/** Far more than any sensible request needs. */
const MAX_ROUNDS = 50;

/** Asks the model, runs the tools that it calls, and asks again with their results, until it calls none. */
export async function* workWithTools(
  needs: AnswerNeeds,
  turn: Turn,
  asked: ModelTurn,
  signal: AbortSignal,
): AsyncGenerator<RunEvent> {
  const { name, language } = asked;
  const settings = needs.settings.model as ModelSettings;
  const passages = new ShownPassages();
  const writer = new AnswerWriter(passages);
  const known = new KnownWork(turn, passages);
  const common = { needs, turn, language, passages, writer, known, signal };
  const tools = new Toolbox(await toolsFor(common), signal);
  const prompt = await promptFor(needs, turn, { ...asked, passages }, signal);
  yield* meetModel(settings, name, signal);
  let size: Promise<number | undefined> | undefined;

  for (let round = 1; round <= MAX_ROUNDS; round++) {
    const parts = askModel(settings, name, { prompt, tools: tools.offers }, signal);
    const spoken = yield* writer.write(parts);
    if (writer.usage) {
      size ??= contextSizeOf(settings, name, signal);
      const context = { context_tokens: await size, is_compacted: isCompacted(prompt) };
      yield { type: 'usage', usage: { ...writer.usage, ...context } };
    }
    const calls = spoken.filter((part) => part.type === 'tool-call');
    prompt.push({ role: 'assistant', content: spoken });
    if (calls.length > 0) {
      const { results, isWaiting } = yield* tools.use(calls);
      if (isWaiting) return;
      prompt.push({ role: 'tool', content: results });
      forgetOldStates(prompt);
    }
    const added = yield* takeAdditions(turn);
    if (calls.length === 0 && added.length === 0) return;
    prompt.push(...added);
  }
  throw new ModelFailed('endless');
}

/** What the user has added, for the model to go on with. Documents that came along take a search of their own. */
function* takeAdditions({ additions }: Turn): Generator<RunEvent, Prompt> {
  const taken: Prompt = [];
  while (additions[0] && !additions[0].files?.length) {
    const addition = additions.shift() as Addition;
    yield { type: 'addition', ...addition };
    taken.push({ role: 'user', content: [{ type: 'text', text: addition.content }] });
  }
  return taken;
}
