import type { Protocol } from 'devtools-protocol';

type CookieParam = Protocol.Network.CookieParam;
type SameSite = Protocol.Network.CookieSameSite;

const SAME_SITE = new Map(
  Object.entries({ strict: 'Strict', lax: 'Lax', none: 'None' } as Record<string, SameSite>),
);

/** Whether a request to this address carries the cookie. */
export function isSentTo(cookie: Protocol.Network.Cookie, url: URL): boolean {
  return (
    domainMatches(url.hostname, cookie.domain) &&
    pathMatches(url.pathname, cookie.path) &&
    (!cookie.secure || url.protocol === 'https:' || isLoopback(url.hostname))
  );
}

/** A domain without a leading dot means this host alone. */
export function domainMatches(host: string, domain: string): boolean {
  return host === domain || (domain.startsWith('.') && `.${host}`.endsWith(domain));
}

function pathMatches(path: string, cookiePath: string): boolean {
  return path === cookiePath || path.startsWith(cookiePath.endsWith('/') ? cookiePath : `${cookiePath}/`);
}

function isLoopback(host: string): boolean {
  return (
    host === 'localhost' || host.endsWith('.localhost') || host === '[::1]' || /^127(\.\d+){3}$/.test(host)
  );
}

/** What the value of a Set-Cookie header asks the browser to keep; undefined where it has to be ignored. */
export function parseSetCookie(header: string, url: URL, now = Date.now()): CookieParam | undefined {
  const [pair = '', ...attributeTexts] = header.split(';');
  const attributes = new Map(attributeTexts.map((text) => splitPair(text, (name) => name.toLowerCase())));
  const [name, value] = splitPair(pair);
  const domain = attributes.get('domain')?.replace(/^\.?/, '.').toLowerCase();
  if (!name || (domain && !domainMatches(url.hostname, domain))) return undefined;
  const path = attributes.get('path');
  return {
    url: url.href,
    name,
    value,
    // An address has no subdomains, so naming it as the domain means the host itself.
    domain: domain === `.${url.hostname}` && /[\d\]]$/.test(url.hostname) ? undefined : domain,
    path: path?.startsWith('/') ? path : url.pathname.replace(/\/[^/]*$/, '') || '/',
    secure: attributes.has('secure'),
    httpOnly: attributes.has('httponly'),
    sameSite: SAME_SITE.get(attributes.get('samesite')?.toLowerCase() ?? ''),
    expires: expiryOf(attributes, now),
  };
}

function splitPair(text: string, normalizeName = (name: string) => name): [name: string, value: string] {
  const separator = text.indexOf('=');
  if (separator === -1) return [normalizeName(text.trim()), ''];
  return [normalizeName(text.slice(0, separator).trim()), text.slice(separator + 1).trim()];
}

/** In seconds; undefined for a cookie that ends with the browser. */
function expiryOf(attributes: Map<string, string>, now: number): number | undefined {
  const maxAge = attributes.get('max-age');
  if (maxAge && /^-?\d+$/.test(maxAge)) return Number(maxAge) > 0 ? now / 1000 + Number(maxAge) : 1;
  const expires = Date.parse(attributes.get('expires') ?? '');
  return Number.isNaN(expires) ? undefined : Math.max(expires / 1000, 1);
}
