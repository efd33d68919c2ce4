import type { CustomScheme } from 'electron';
import type { RequestHandler } from '../browser/page-server.ts';
import { readiness, requireReady, SESSION_COMPLAINT } from '../environment/readiness.ts';

/** Custom schemes that the application handles in one session. */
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

  /** Nothing to do: Chromium treats localhost as secure and standard. */
  registerSchemesAsPrivileged(_schemes: CustomScheme[]): void {
    if (readiness.isReady)
      throw new Error('protocol.registerSchemesAsPrivileged should be called before app is ready');
  }

  respond(request: Request): Response | Promise<Response> | undefined {
    return this.#handlers.get(new URL(request.url).protocol.slice(0, -1))?.(request);
  }
}
