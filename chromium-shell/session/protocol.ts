import type { CustomScheme } from 'electron';
import type { RequestHandler } from '../browser/page-server.ts';

/** The schemes that the application answers for itself within one session. */
export class Protocol {
  readonly #handlers = new Map<string, RequestHandler>();
  readonly #onChange: (scheme: string, isHandled: boolean) => void;

  constructor(onChange: (scheme: string, isHandled: boolean) => void) {
    this.#onChange = onChange;
  }

  handle(scheme: string, handler: RequestHandler): void {
    if (this.#handlers.has(scheme)) throw new Error(`Failed to register protocol: ${scheme}`);
    this.#handlers.set(scheme, handler);
    this.#onChange(scheme, true);
  }

  unhandle(scheme: string): void {
    if (!this.#handlers.delete(scheme)) throw new Error(`Failed to unhandle protocol: ${scheme}`);
    this.#onChange(scheme, false);
  }

  isProtocolHandled(scheme: string): boolean {
    return this.#handlers.has(scheme);
  }

  /** Chromium treats the pages' origins as secure and standard ones in any case. */
  registerSchemesAsPrivileged(_schemes: CustomScheme[]): void {}

  respond(request: Request): Response | Promise<Response> | undefined {
    return this.#handlers.get(new URL(request.url).protocol.slice(0, -1))?.(request);
  }
}
