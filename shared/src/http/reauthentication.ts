/**
 * Renews the sign-in once for all requests that failed with the same expired session, no matter when their
 * answers arrive.
 */
export class Reauthentication {
  readonly #renew: () => Promise<void>;
  #latest: Promise<void> = Promise.resolve();
  #running = false;
  #round = 0;

  constructor(renew: () => Promise<void>) {
    this.#renew = renew;
  }

  /** Read it before sending a request. */
  get round(): number {
    return this.#round;
  }

  /** The result of the renewal after that round; starts one if there was none yet. */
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
