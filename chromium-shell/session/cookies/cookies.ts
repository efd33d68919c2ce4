import { EventEmitter } from 'node:events';
import type { Protocol } from 'devtools-protocol';
import type { Cookie, CookiesGetFilter, CookiesSetDetails } from 'electron';
import type { BrowserContext } from '../browser-context.ts';
import { domainMatches, isSentTo } from './cookie-rules.ts';

const SAME_SITE = { no_restriction: 'None', lax: 'Lax', strict: 'Strict', unspecified: undefined } as const;

export class Cookies extends EventEmitter {
  readonly #openContext: () => Promise<BrowserContext>;

  constructor(openContext: () => Promise<BrowserContext>) {
    super();
    this.#openContext = openContext;
  }

  async get(filter: CookiesGetFilter): Promise<Cookie[]> {
    const context = await this.#openContext();
    const cookies = await context.cookies();
    const url = filter.url === undefined ? undefined : new URL(filter.url);
    return cookies
      .filter((cookie) => !url || isSentTo(cookie, url))
      .map(toCookie)
      .filter(matches(filter));
  }

  async set({
    url,
    name = '',
    value = '',
    expirationDate,
    sameSite,
    ...details
  }: CookiesSetDetails): Promise<void> {
    const context = await this.#openContext();
    const cookie = {
      ...details,
      name,
      value,
      url,
      expires: expirationDate,
      sameSite: SAME_SITE[sameSite ?? 'lax'],
    };
    await context.setCookies([cookie as Protocol.Network.CookieParam]);
  }

  async remove(url: string, name: string): Promise<void> {
    const context = await this.#openContext();
    await context.deleteCookies((cookie) => cookie.name === name && isSentTo(cookie, new URL(url)));
  }

  /**
   * Nothing to do: Chromium writes its cookies when it exits, which it also does if this process is killed.
   */
  async flushStore(): Promise<void> {}
}

function toCookie(cookie: Protocol.Network.Cookie): Cookie {
  const { name, value, domain, path, secure, httpOnly, session, expires } = cookie;
  const sameSite = Object.entries(SAME_SITE).find(
    ([, theirs]) => theirs === cookie.sameSite,
  )?.[0] as Cookie['sameSite'];
  const hostOnly = !domain.startsWith('.');
  const expirationDate = session ? undefined : expires;
  return { name, value, domain, hostOnly, path, secure, httpOnly, session, expirationDate, sameSite };
}

function matches({ name, domain, path, secure, session, httpOnly }: CookiesGetFilter) {
  return (cookie: Cookie) =>
    (name ?? cookie.name) === cookie.name &&
    (domain === undefined ||
      domainMatches((cookie.domain ?? '').replace(/^\./, ''), `.${domain.replace(/^\./, '')}`)) &&
    (path ?? cookie.path) === cookie.path &&
    (secure ?? cookie.secure) === cookie.secure &&
    (session ?? cookie.session) === cookie.session &&
    (httpOnly ?? cookie.httpOnly) === cookie.httpOnly;
}
