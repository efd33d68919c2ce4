import type { EventEmitter } from 'node:events';

/** Passed to listeners as first argument; they can prevent the default action. */
class CancellableEvent {
  defaultPrevented = false;

  preventDefault(): void {
    this.defaultPrevented = true;
  }
}

/** True if no listener prevented it. */
export function announce(
  emitter: EventEmitter,
  name: string,
  details: object = {},
  ...args: unknown[]
): boolean {
  const event = Object.assign(new CancellableEvent(), details);
  emitUnharmed(emitter, name, event, ...args);
  return !event.defaultPrevented;
}

export function emitUnharmed(emitter: EventEmitter, name: string, ...args: unknown[]): void {
  callUnharmed(() => emitter.emit(name, ...args));
}

/** Errors in the application's code become uncaught exceptions instead of reaching the caller. */
export function callUnharmed<Result>(call: () => Result): Result | undefined {
  try {
    return call();
  } catch (error) {
    process.nextTick(() => {
      throw error;
    });
    return undefined;
  }
}
