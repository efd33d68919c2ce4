import type { QueuePlace } from '#shared/service-api/runs.ts';

interface Entry {
  conversationId: number;
  start(): void;
  onWait(place: QueuePlace): void;
}

/** Limits how many conversations of an account are answered at the same time. The others wait in order. */
export class ChatSlots {
  readonly limit: number;
  /** By account. The first ones have a slot. */
  readonly #entries = new Map<number, Entry[]>();

  constructor({ chatSlots }: { chatSlots: number }) {
    this.limit = chatSlots;
  }

  /** The conversations that have a slot. */
  used(accountId: number): number[] {
    const entries = this.#entries.get(accountId) ?? [];
    return entries.slice(0, this.limit).map(({ conversationId }) => conversationId);
  }

  /** Resolves once there is a slot, which the caller has to dispose of. `onWait` is told each place before that. */
  async take(
    accountId: number,
    conversationId: number,
    onWait: Entry['onWait'],
    signal: AbortSignal,
  ): Promise<Disposable> {
    signal.throwIfAborted();
    const { promise: started, resolve: start, reject } = Promise.withResolvers<void>();
    const entry = { conversationId, start, onWait };
    const entries = this.#entries.get(accountId) ?? [];
    this.#entries.set(accountId, entries);
    entries.push(entry);
    if (entries.length <= this.limit) start();
    else onWait(this.#placeOf(entries.length - 1));

    const leave = () => this.#leave(accountId, entry);
    const stop = () => reject(signal.reason);
    signal.addEventListener('abort', stop);
    try {
      await started;
      return { [Symbol.dispose]: leave };
    } catch (error) {
      leave();
      throw error;
    } finally {
      signal.removeEventListener('abort', stop);
    }
  }

  #placeOf(index: number): QueuePlace {
    return { reason: 'user_limit', position: index - this.limit + 1, limit: this.limit };
  }

  #leave(accountId: number, entry: Entry): void {
    const entries = this.#entries.get(accountId) ?? [];
    const left = entries.indexOf(entry);
    if (left === -1) return;
    entries.splice(left, 1);
    if (entries.length === 0) this.#entries.delete(accountId);
    for (const [index, other] of entries.entries()) {
      if (index < left) continue;
      if (index === this.limit - 1) other.start();
      else if (index >= this.limit) other.onWait(this.#placeOf(index));
    }
  }
}
