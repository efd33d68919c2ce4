import { requireReady } from '../environment/readiness.ts';

/** Only stores shortcuts: the process receives no keys of other programs. */
class GlobalShortcut {
  readonly #callbacks = new Map<string, () => void>();

  register(accelerator: string, callback: () => void): boolean {
    requireReady('globalShortcut cannot be used before the app is ready');
    if (this.#callbacks.has(accelerator)) return false;
    this.#callbacks.set(accelerator, callback);
    return true;
  }

  isRegistered(accelerator: string): boolean {
    return this.#callbacks.has(accelerator);
  }

  unregister(accelerator: string): void {
    this.#callbacks.delete(accelerator);
  }

  unregisterAll(): void {
    this.#callbacks.clear();
  }
}

export const globalShortcut = new GlobalShortcut();
