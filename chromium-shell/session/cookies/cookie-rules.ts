import type { Protocol } from 'devtools-protocol';

type CookieParam = Protocol.Network.CookieParam;
type SameSite = Protocol.Network.CookieSameSite;

const SAME_SITE = new Map(
  Object.entries({ strict: 'Strict', lax: 'Lax', none: 'None' } as Record<string, SameSite>),
);

/** Whether the cookie is sent to this address. */
export function isSentTo(cookie: Protocol.Network.Cookie, url: URL): boolean {
  return (
    domainMatches(url.hostname, cookie.domain) &&
    pathMatches(url.pathname, cookie.path) &&
    (!cookie.secure || url.protocol === 'https:' || isLoopback(url.hostname))
  );
}

/** Without a leading dot the domain only matches the exact host. */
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

/** Parses a Set-Cookie header; undefined if browsers would reject the cookie. */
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
    // IP addresses have no subdomains, so the cookie is limited to the host.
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

/** In seconds; undefined for session cookies. */
function expiryOf(attributes: Map<string, string>, now: number): number | undefined {
  const maxAge = attributes.get('max-age');
  if (maxAge && /^-?\d+$/.test(maxAge)) return Number(maxAge) > 0 ? now / 1000 + Number(maxAge) : 1;
  const expires = Date.parse(attributes.get('expires') ?? '');
  return Number.isNaN(expires) ? undefined : Math.max(expires / 1000, 1);
}
