import { EventEmitter } from 'node:events';
import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import type { ClientRequestConstructorOptions } from 'electron';
import { emitUnharmed } from '../environment/announce.ts';
import { rethrowNetworkError } from './fetch-with-cookies.ts';
import { Session } from './session.ts';

/** A request without body and cookies. Redirects are emitted, not followed. */
export class ClientRequest extends EventEmitter {
  readonly #url: string;
  readonly #method: string;
  readonly #headers: Headers;
  readonly #session: Session;
  readonly #abortion = new AbortController();

  constructor(options: ClientRequestConstructorOptions | string) {
    super();
    const { url, protocol, hostname, port, path, method, headers, session } =
      typeof options === 'string' ? { url: options } : options;
    this.#url = url ?? `${protocol}//${hostname}${port ? `:${port}` : ''}${path}`;
    this.#method = method ?? 'GET';
    this.#headers = new Headers(headers as Record<string, string> | undefined);
    this.#session = (session as unknown as Session | undefined) ?? Session.defaultSession;
  }

  end(): this {
    this.#send().catch((error) => {
      if (!this.#abortion.signal.aborted) this.emit('error', error);
    });
    return this;
  }

  abort(): void {
    this.#abortion.abort();
  }

  async #send(): Promise<void> {
    const request = new Request(this.#url, {
      method: this.#method,
      headers: this.#headers,
      redirect: 'manual',
      signal: this.#abortion.signal,
    });
    const response = await this.#session.webRequest.watch(request, () =>
      fetch(request).catch(rethrowNetworkError),
    );
    const { status, statusText, body } = response;
    const headers = Object.fromEntries(response.headers);
    if (status >= 300 && status < 400 && headers.location) {
      const target = new URL(headers.location, this.#url).href;
      emitUnharmed(this, 'redirect', status, this.#method, target, headers);
      if (!this.#abortion.signal.aborted) throw new Error('Redirect was cancelled');
      return;
    }
    const message = body ? Readable.fromWeb(body as ReadableStream) : Readable.from([]);
    const details = { statusCode: status, statusMessage: statusText, headers };
    emitUnharmed(this, 'response', Object.assign(message, details));
  }
}
