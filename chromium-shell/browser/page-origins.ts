import { randomBytes } from 'node:crypto';
import { crc32 } from 'node:zlib';

/**
 * Chromium takes no schemes of an application's own, so each origin such as `app://local` appears to it as
 * a port of localhost, always the same one: what pages store belongs to their origin. Chromium is told
 * where these ports lead (see `PageServer`), nothing listens on them. They lie in a range that is free of
 * well-known services and of the ports that the system hands out. A service at 127.0.0.1 is another site to
 * these pages, as it is to those of an own scheme: they send it no cookies but those for other sites.
 */
const FIRST_PORT = 700;
const PORT_COUNT = 100;
export const PORT_PATTERN = '7??';

/** Translates between the addresses of one session's pages and the form in which Chromium loads them. */
export class PageOrigins {
  /** Begins the path of every address. Who doesn't know it is refused: other programs can ask this machine too. */
  readonly key = randomBytes(16).toString('hex');
  readonly #schemes = new Set<string>();
  readonly #origins = new Map<string, string>();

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
    // An object URL has an origin too, but no path in it.
    const origin = url?.protocol === 'http:' && this.#origins.get(url.origin);
    if (!origin) return address;
    const path = url.href.slice(url.origin.length);
    return origin + (path.startsWith(`/${this.key}/`) ? path.slice(this.key.length + 1) : path);
  }

  /** What a page tells, such as the stack of an error, names its addresses and paths among other text. */
  textToOriginal(text: string): string {
    const named = [...this.#origins].reduce(
      (result, [servedOrigin, origin]) => result.replaceAll(`${servedOrigin}/${this.key}`, origin),
      text,
    );
    return named.replaceAll(`/${this.key}`, '');
  }

  /** Headers name origins (in security policies) and addresses (in redirects) among other text. */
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
