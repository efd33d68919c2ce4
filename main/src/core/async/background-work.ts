import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';

/** Tracks promises that nobody awaits: logs their failures and can wait until all have settled. */
export class BackgroundWork {
  readonly #closing: AbortSignal;
  readonly #running = new Set<Promise<void>>();

  /** Failures after the signal has aborted are expected and not logged. */
  constructor(closing: AbortSignal) {
    this.#closing = closing;
  }

  start(work: Promise<unknown>): void {
    const held = this.#hold(work).finally(() => this.#running.delete(held));
    this.#running.add(held);
  }

  /** Also waits for work that starts in the meantime. */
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
