import type { CustomScheme } from 'electron';
import type { RequestHandler } from '../browser/page-server.ts';
import { readiness, requireReady, SESSION_COMPLAINT } from '../environment/readiness.ts';

/** The schemes that the application answers for itself within one session. */
export class Protocol {
  readonly #handlers = new Map<string, RequestHandler>();
  readonly #onHandled: (scheme: string) => void;

  constructor(onHandled: (scheme: string) => void) {
    this.#onHandled = onHandled;
  }

  handle(scheme: string, handler: RequestHandler): void {
    requireReady(SESSION_COMPLAINT);
    if (this.#handlers.has(scheme)) throw new Error(`Failed to register protocol: ${scheme}`);
    this.#handlers.set(scheme, handler);
    this.#onHandled(scheme);
  }

  /** Chromium treats the pages' origins as secure and standard ones in any case. */
  registerSchemesAsPrivileged(_schemes: CustomScheme[]): void {
    if (readiness.isReady)
      throw new Error('protocol.registerSchemesAsPrivileged should be called before app is ready');
  }

  respond(request: Request): Response | Promise<Response> | undefined {
    return this.#handlers.get(new URL(request.url).protocol.slice(0, -1))?.(request);
  }
}
