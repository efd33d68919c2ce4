import type { CustomScheme } from 'electron';
import type { RequestHandler } from '../browser/page-server.ts';

/** The schemes that the application answers for itself within one session. */
export class Protocol {
  readonly #handlers = new Map<string, RequestHandler>();
  readonly #onHandled: (scheme: string) => void;

  constructor(onHandled: (scheme: string) => void) {
    this.#onHandled = onHandled;
  }

  handle(scheme: string, handler: RequestHandler): void {
    if (this.#handlers.has(scheme)) throw new Error(`Failed to register protocol: ${scheme}`);
    this.#handlers.set(scheme, handler);
    this.#onHandled(scheme);
  }

  /** Chromium treats the pages' origins as secure and standard ones in any case. */
  registerSchemesAsPrivileged(_schemes: CustomScheme[]): void {}

  respond(request: Request): Response | Promise<Response> | undefined {
    return this.#handlers.get(new URL(request.url).protocol.slice(0, -1))?.(request);
  }
}
