const MAX_DEFERRED = 5;

/**
 * Queues notifications while somebody holds a token, for instance while another application is being
 * controlled.
 */
export class NotificationGate {
  readonly #tokens = new Set<string>();
  #deferred: (() => void)[] = [];

  /** Shows the notification now, or once all tokens are released. Only the newest ones are queued. */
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
