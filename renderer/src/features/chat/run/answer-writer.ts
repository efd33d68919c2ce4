import type { RunEvent } from '#shared/service-api/runs.ts';
import { continueAnswer } from './answer.ts';
import { getRun, updateRun } from './chat-runs.ts';

/** Used in hidden windows, which get no animation frames. */
const LONGEST_FRAME_MS = 100;

/** Collects the events of an answer and applies them once per frame. */
export class AnswerWriter {
  readonly #conversationId: string;
  #events: RunEvent[] = [];
  #cancelFrame: (() => void) | undefined;

  constructor(conversationId: string) {
    this.#conversationId = conversationId;
  }

  add(event: RunEvent): void {
    this.#events.push(event);
    this.#cancelFrame ??= onNextFrame(() => this.flush());
  }

  flush(): void {
    this.#cancelFrame?.();
    this.#cancelFrame = undefined;
    const events = this.#events;
    this.#events = [];
    const run = getRun(this.#conversationId);
    if (run && events.length > 0) {
      updateRun(this.#conversationId, { aiMessage: events.reduce(continueAnswer, run.aiMessage) });
    }
  }
}

function onNextFrame(work: () => void): () => void {
  const frame = requestAnimationFrame(work);
  const timer = setTimeout(work, LONGEST_FRAME_MS);
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
