import { hash } from 'node:crypto';
import { contentOf, isPlaceInList, isTime, isUnreadable, type SentRequest } from './request-content.ts';
import type { Step } from './step.ts';

/** What the user has answered about requests that a page repeats, so that they are asked once about each. */
export class RememberedAnswers {
  /** Until the agent or the user goes on. A page often tries again. */
  readonly #refused = new Set<string>();
  /** While the agent only types. Pages save a text many times. */
  readonly #drafts = new Set<string>();
  readonly #typed = new Set<string>();
  /** What came long after the agent's step, and comes again whatever it does. */
  readonly #habits = new Set<string>();

  add(request: SentRequest, maySend: boolean, { step, isLate }: { step: Step; isLate: boolean }): void {
    if (!maySend) this.#refused.add(toKey(request));
    else if (isLate) this.#habits.add(toKey(request));
    if (maySend && step.text !== undefined) this.#drafts.add(toKey(request, this.#typed));
  }

  /** Undefined if the user has to be asked. */
  find(request: SentRequest): boolean | undefined {
    if (this.#refused.has(toKey(request))) return false;
    return this.#habits.has(toKey(request)) || this.#drafts.has(toKey(request, this.#typed)) || undefined;
  }

  beginStep({ text }: Step): void {
    if (text === undefined) this.endStep();
    this.#refused.clear();
    // Amounts have to be asked about anew.
    if (text !== undefined && /\p{L}/u.test(text)) this.#typed.add(text);
  }

  endStep(): void {
    for (const each of [this.#refused, this.#drafts, this.#typed]) each.clear();
  }

  forget(): void {
    this.endStep();
    this.#habits.clear();
  }
}

/** The same for requests that differ only in what says when they are sent, and in the given texts. */
function toKey(request: SentRequest, texts: Iterable<string> = []): string {
  const isLeftOut = (value: unknown) =>
    isTime(value) ||
    (typeof value === 'string' && (isUnreadable(value) || [...texts].some((text) => value.includes(text))));
  const content = JSON.stringify(contentOf(request), (name, value) =>
    isPlaceInList(name) || isLeftOut(value) ? '' : value,
  );
  return hash('sha1', `${request.method} ${request.url.replace(/[?#].*/, '')} ${content}`);
}
