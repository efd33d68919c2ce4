import { EventEmitter } from 'node:events';
import type { DevToolsSession } from '../browser/devtools-connection.ts';
import { announce } from '../environment/announce.ts';

interface DebuggerOptions {
  /** Opens a DevTools session with the page, apart from the one that this library uses. */
  open(): Promise<DevToolsSession>;
  close(session: DevToolsSession): Promise<unknown>;
}

/** Lets the application use the DevTools protocol of a page. */
export class Debugger extends EventEmitter {
  readonly #options: DebuggerOptions;
  #session: Promise<DevToolsSession> | undefined;

  constructor(options: DebuggerOptions) {
    super();
    this.#options = options;
  }

  attach(_protocolVersion?: string): void {
    if (this.#session) throw new Error('Debugger is already attached to the target');
    const opening = this.#options.open();
    this.#session = opening;
    opening.then(
      (session) =>
        session.on('event', (method, params) => {
          if (this.#session === opening) announce(this, 'message', {}, method, params ?? {}, '');
        }),
      () => this.#session === opening && this.end(),
    );
  }

  isAttached(): boolean {
    return this.#session !== undefined;
  }

  detach(): void {
    // The page may already be closed.
    this.#session?.then((session) => this.#options.close(session)).catch(() => {});
    this.end();
  }

  end(): void {
    if (!this.#session) return;
    this.#session = undefined;
    announce(this, 'detach', {}, 'target closed');
  }

  async sendCommand(method: string, params: object = {}): Promise<unknown> {
    const opening = this.#session;
    if (!opening) throw new Error('No target available');
    const session = await opening;
    if (this.#session !== opening) throw new Error('target closed while handling command');
    return session.send(method as 'Page.enable', params as never);
  }
}
