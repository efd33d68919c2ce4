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
  emitter.emit(name, event, ...args);
  return !event.defaultPrevented;
}
