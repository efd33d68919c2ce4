import { EventEmitter } from 'node:events';
import { errorConsoleLogger } from '#shared/errors/error-console-logger.ts';

type Listener<Args extends unknown[]> = (...args: Args) => unknown;

/**
 * The event base of services. Listeners run at once and in order; their asynchronous work is not
 * awaited, and what fails in it is printed, since nobody else would hear of it.
 */
export class ServiceEventEmitter<Events extends Record<keyof Events, unknown[]>> {
  readonly #emitter = new EventEmitter();

  on<Name extends keyof Events & string>(event: Name, listener: Listener<Events[Name]>): this {
    this.#emitter.on(event, (...args) => {
      const work = listener(...(args as Events[Name]));
      if (work instanceof Promise) work.catch((error) => errorConsoleLogger.error(error));
    });
    return this;
  }

  /** Answers whether anybody listens. */
  emit<Name extends keyof Events & string>(event: Name, ...args: Events[Name]): boolean {
    return this.#emitter.emit(event, ...args);
  }
}
