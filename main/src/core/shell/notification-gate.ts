const MAX_DEFERRED = 5;

/** Holds notifications back while someone needs an undisturbed desktop. */
export class NotificationGate {
  readonly #tokens = new Set<string>();
  #deferred: (() => void)[] = [];

  /** Shows now, or once the last token is given up; of those that wait only the newest survive. */
  run(show: () => void): void {
    if (this.#tokens.size === 0) show();
    else this.#deferred = [...this.#deferred, show].slice(-MAX_DEFERRED);
  }

  suppress(token: string): void {
    this.#tokens.add(token);
  }

  release(token: string): void {
    this.#tokens.delete(token);
    if (this.#tokens.size > 0) return;
    const deferred = this.#deferred;
    this.#deferred = [];
    for (const show of deferred) show();
  }
}
