import { errorConsoleLogger } from '#shared/errors/error-console-logger.ts';

type Listener<Args extends unknown[]> = (...args: Args) => unknown;

/**
 * The event base of services. Listeners run at once and in order. What fails in one is printed and harms
 * neither the others nor the one who tells the news; asynchronous work is not awaited.
 */
export class ServiceEventEmitter<Events extends Record<keyof Events, unknown[]>> {
  readonly #listeners = new Map<keyof Events, Set<{ listener: Listener<never[]> }>>();

  /** Answers what ends the listening. */
  on<Name extends keyof Events & string>(event: Name, listener: Listener<Events[Name]>): () => void {
    const subscription = { listener };
    const subscriptions = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, subscriptions.add(subscription));
    return () => subscriptions.delete(subscription);
  }

  /** Answers whether anybody listens. */
  emit<Name extends keyof Events & string>(event: Name, ...args: Events[Name]): boolean {
    const subscriptions = [...(this.#listeners.get(event) ?? [])];
    for (const { listener } of subscriptions) void run(listener as Listener<Events[Name]>, args);
    return subscriptions.length > 0;
  }
}

async function run<Args extends unknown[]>(listener: Listener<Args>, args: Args): Promise<void> {
  try {
    await listener(...args);
  } catch (error) {
    errorConsoleLogger.error(error);
  }
}
