import { errorConsoleLogger } from '#shared/errors/error-console-logger.ts';

/** Holds on to work that nobody awaits: its failures are told, and its end can be waited for. */
export class BackgroundWork {
  readonly #closing: AbortSignal;
  readonly #running = new Set<Promise<void>>();

  /** What fails once the signal has come was ended by it. */
  constructor(closing: AbortSignal) {
    this.#closing = closing;
  }

  start(work: Promise<unknown>): void {
    const held = this.#hold(work).finally(() => this.#running.delete(held));
    this.#running.add(held);
  }

  /** Work that is started meanwhile counts as well. */
  async settled(): Promise<void> {
    while (this.#running.size > 0) await Promise.all(this.#running);
  }

  async #hold(work: Promise<unknown>): Promise<void> {
    try {
      await work;
    } catch (error) {
      if (!this.#closing.aborted) errorConsoleLogger.error(error);
    }
  }
}
