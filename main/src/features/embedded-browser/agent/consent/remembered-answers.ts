import { hash } from 'node:crypto';
import { contentOf, isPlaceInList, isTime, isUnreadable, type SentRequest } from './request-content.ts';
import type { Step } from './step.ts';

/** In milliseconds. What a step has caused mostly comes sooner. */
const LATE_AFTER = 3_000;
/** What can be undone for some time comes again after the same time, more or less. */
const INEXACT_BY = 1_000;
/** A receiver, an account or a date, as one word. */
const FACT = /^\S*[@\d]\S*$/;

/** What the user has answered about requests that a page repeats, so that they are asked once about each. */
export class RememberedAnswers {
  /** Until the agent or the user goes on. A page often tries again. */
  readonly #refused = new Set<string>();
  /** Until the user goes on, or another site is open. Some pages keep what could not be sent for the next time they are loaded. */
  readonly #declined = new Set<string>();
  /** While the agent only types. Pages save a text many times. */
  readonly #drafts = new Set<string>();
  readonly #typed = new Set<string>();
  /** What came long after the agent's step, and comes again whatever it does: how long after it, at most. */
  readonly #habits = new Map<string, number>();
  /** Those of the latest step. */
  readonly #repeated = new Set<string>();

  add(request: SentRequest, maySend: boolean, { step, waited }: { step: Step; waited: number }): void {
    if (!maySend) for (const each of [this.#refused, this.#declined]) each.add(toKey(request));
    else if (waited > LATE_AFTER) {
      this.#habits.set(toKey(request), waited);
      this.#repeated.add(toKey(request));
    }
    if (maySend && step.text !== undefined) this.#drafts.add(toKey(request, this.#typed));
  }

  wasDeclined(request: SentRequest): boolean {
    return this.#declined.has(toKey(request));
  }

  /** Undefined if the user has to be asked. */
  find(request: SentRequest, waited: number): boolean | undefined {
    const key = toKey(request);
    if (this.#refused.has(key)) return false;
    const isHabit = this.#repeated.has(key) || waited < (this.#habits.get(key) ?? 0) - INEXACT_BY;
    return isHabit || this.#drafts.has(toKey(request, this.#typed)) || undefined;
  }

  beginStep({ text }: Step): void {
    if (text === undefined) this.endStep();
    this.#refused.clear();
    this.#repeated.clear();
    if (text !== undefined && !FACT.test(text)) this.#typed.add(text);
  }

  endStep(): void {
    for (const each of [this.#refused, this.#drafts, this.#typed]) each.clear();
  }

  forget(): void {
    this.endStep();
    this.#habits.clear();
    this.#repeated.clear();
    this.#declined.clear();
  }

  /** The user goes on by themselves. */
  endWork(): void {
    this.endStep();
    this.#declined.clear();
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
