import type { EventEmitter } from 'node:events';

/** What Electron hands to listeners first: they can stop what it announces. */
class CancellableEvent {
  defaultPrevented = false;

  preventDefault(): void {
    this.defaultPrevented = true;
  }
}

/** Whether no listener objected. */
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

/** What the application's code throws is an uncaught exception, and keeps nobody else from going on. */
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
