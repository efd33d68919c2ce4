import type { ModelUsage } from '#shared/service-api/conversations.ts';
import type { ModelStage, RunEvent } from '#shared/service-api/runs.ts';
import type { ShownPassages } from './prompt/shown-passages.ts';
import { ModelFailed } from './server/failures.ts';
import type { AnswerPart, Spoken } from './server/types.ts';

const STAGE_INTERVAL_MS = 250;

/** Writes what a model says into the answer, and tells what it is at while it says nothing. */
export class AnswerWriter {
  readonly #passages: ShownPassages;
  #isEmpty = true;
  #stage: ModelStage = { stage: 'calling', count: 0 };
  #toldAt = 0;
  /** None where the server doesn't count. */
  usage?: ModelUsage;

  constructor(passages: ShownPassages) {
    this.#passages = passages;
  }

  /** Answers what the model has said, thought and called this time. */
  async *write(parts: AsyncIterable<AnswerPart>): AsyncGenerator<RunEvent, Spoken> {
    const spoken: Spoken = [];
    const add = (type: 'text' | 'reasoning', text: string) => {
      const last = spoken.at(-1);
      if (last?.type === type) last.text += text;
      else spoken.push({ type, text });
    };
    yield* this.#tell('calling');
    for await (const part of parts) {
      if (part.type === 'text-delta') {
        if (spoken.at(-1)?.type !== 'text') yield* this.#beginParagraph();
        add('text', part.delta);
        yield* this.#passages.write(part.delta);
      }
      if (part.type === 'reasoning-delta') {
        add('reasoning', part.delta);
        yield* this.#tell('thinking', 1);
      }
      if (part.type === 'tool-input-delta') yield* this.#tell('writing', part.delta.length);
      if (part.type === 'finish') this.#count(part.usage);
      if (part.type === 'tool-call') {
        const { providerMetadata: providerOptions, ...call } = part;
        spoken.push({ ...call, input: parsed(call.input), providerOptions });
      }
    }
    yield* this.#passages.write('', true);
    if (this.#isEmpty && !spoken.some(({ type }) => type === 'tool-call')) throw new ModelFailed('silent');
    return spoken;
  }

  #count({ inputTokens, outputTokens }: Extract<AnswerPart, { type: 'finish' }>['usage']): void {
    if (!inputTokens.total) return;
    this.usage = {
      input_tokens: inputTokens.total,
      output_tokens: (this.usage?.output_tokens ?? 0) + (outputTokens.total ?? 0),
      measured_at: new Date().toISOString(),
    };
  }

  /** In a paragraph of its own. */
  *say(text: string): Generator<RunEvent> {
    yield* this.#beginParagraph();
    yield { type: 'delta', content: text };
  }

  *#beginParagraph(): Generator<RunEvent> {
    if (!this.#isEmpty) yield { type: 'delta', content: '\n\n' };
    this.#isEmpty = false;
  }

  /** Now and then, with the count of what has come since the stage began. */
  *#tell(stage: ModelStage['stage'], more = 0): Generator<RunEvent> {
    const isNew = stage === 'calling' || stage !== this.#stage.stage;
    this.#stage = { stage, count: isNew ? more : this.#stage.count + more };
    if (!isNew && performance.now() - this.#toldAt < STAGE_INTERVAL_MS) return;
    this.#toldAt = performance.now();
    yield { type: 'model_stage', ...this.#stage };
  }
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json || '{}');
  } catch {
    return {};
  }
}
