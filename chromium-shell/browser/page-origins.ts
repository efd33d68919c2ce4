import { randomBytes } from 'node:crypto';
import { crc32 } from 'node:zlib';

/**
 * Chromium supports no custom schemes, so each origin such as `app://local` is mapped to a fixed port of
 * localhost; it has to stay the same, because stored data belongs to the origin. Nothing listens on these
 * ports: Chromium is told to connect to `PageServer` instead. They are outside the ranges of well-known
 * services and of dynamic ports. As with a custom scheme, a service at 127.0.0.1 is cross-site and only
 * receives `SameSite=None` cookies.
 */
const FIRST_PORT = 700;
const PORT_COUNT = 100;
export const PORT_PATTERN = '7??';

export const createPageKey = () => randomBytes(16).toString('hex');

/** Translates addresses between the application's form and the one that Chromium loads. */
export class PageOrigins {
  readonly #schemes = new Set<string>();
  readonly #origins = new Map<string, string>();
  readonly #createKey: () => string;
  #key: string | undefined;

  constructor(createKey = createPageKey) {
    this.#createKey = createKey;
  }

  /**
   * A secret at the start of every path. Requests without it are refused, because other programs can reach
   * the server as well.
   */
  get key(): string {
    this.#key ??= this.#createKey();
    return this.#key;
  }

  addScheme(scheme: string): void {
    this.#schemes.add(`${scheme}:`);
  }

  toServed(address: string): string {
    const url = URL.parse(address);
    if (!url || !this.#schemes.has(url.protocol)) return address;
    const path = url.href.slice(`${url.protocol}//${url.host}`.length);
    return `${this.#servedOrigin(`${url.protocol}//${url.host}`)}/${this.key}${path || '/'}`;
  }

  toOriginal(address: string): string {
    const url = URL.parse(address);
    // Object URLs have an origin but no path.
    const origin = url?.protocol === 'http:' && this.#origins.get(url.origin);
    if (!origin) return address;
    const path = url.href.slice(url.origin.length);
    return origin + (path.startsWith(`/${this.key}/`) ? path.slice(this.key.length + 1) : path);
  }

  /** Translates all addresses in a text, such as a stack trace. */
  textToOriginal(text: string): string {
    const named = [...this.#origins].reduce(
      (result, [servedOrigin, origin]) => result.replaceAll(`${servedOrigin}/${this.key}`, origin),
      text,
    );
    return named.replaceAll(`/${this.key}`, '');
  }

  /** Translates addresses in headers, such as security policies and redirects. */
  headerToServed(value: string): string {
    return value.replace(/[a-z][a-z0-9+.-]*:\/\/[^\s;,'"]*/gi, (address) => {
      const served = this.toServed(address);
      return /:\/\/[^/]*$/.test(address) && served !== address ? new URL(served).origin : served;
    });
  }

  #servedOrigin(origin: string): string {
    const servedOrigin = `http://localhost:${FIRST_PORT + (crc32(origin) % PORT_COUNT)}`;
    const known = this.#origins.get(servedOrigin);
    if (known && known !== origin) throw new Error(`${origin} and ${known} fall on the same port`);
    this.#origins.set(servedOrigin, origin);
    return servedOrigin;
  }
}
