/**
 * Renews the sign-in once for all requests that were refused under the old one, however their answers
 * are spread over time.
 */
export class Reauthentication {
  readonly #renew: () => Promise<void>;
  #latest: Promise<void> = Promise.resolve();
  #running = false;
  #round = 0;

  constructor(renew: () => Promise<void>) {
    this.#renew = renew;
  }

  /** To be noted before a request is sent. */
  get round(): number {
    return this.#round;
  }

  /** Gives the outcome of the renewal that came after that round, and starts it where there was none yet. */
  renewSince(round: number): Promise<void> {
    if (round === this.#round && !this.#running) {
      this.#running = true;
      this.#latest = this.#renew().finally(() => {
        this.#running = false;
        this.#round++;
      });
    }
    return this.#latest;
  }
}
