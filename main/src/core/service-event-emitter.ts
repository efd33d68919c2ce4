import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';

type Listener<Args extends unknown[]> = (...args: Args) => unknown;

/**
 * Base class of services with events. Listeners run synchronously in the order of their registration. Their
 * errors are logged and don't reach the emitter; promises are not awaited.
 */
export class ServiceEventEmitter<Events extends Record<keyof Events, unknown[]>> {
  readonly #listeners = new Map<keyof Events, Set<{ listener: Listener<never[]> }>>();

  /** Returns a function that removes the listener. */
  on<Name extends keyof Events & string>(event: Name, listener: Listener<Events[Name]>): () => void {
    const subscription = { listener };
    const subscriptions = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, subscriptions.add(subscription));
    return () => subscriptions.delete(subscription);
  }

  /** Whether there was a listener. */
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
