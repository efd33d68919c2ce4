import { getDomain } from 'tldts';

/**
 * Whether two URLs belong to the same site, as `www.shop.example` and `search.shop.example` do. Domains under which
 * strangers register names, such as `github.io`, are no sites.
 */
export function isSameSite(one: string, other: string): boolean {
  const sites = [one, other].map((url) => {
    const { hostname } = new URL(url);
    return getDomain(hostname, { allowPrivateDomains: true }) ?? hostname;
  });
  return sites[0] === sites[1];
}
