/** All of a page's address that tells something, with letters of any language as people know them. */
export function readableAddress(href: string): string {
  const { protocol, host, pathname, search, hash } = URL.parse(href) ?? {};
  if (!host || !/^https?:$/.test(protocol ?? '')) return '';
  return host + `${pathname}${search}${hash}`.replace(/(?:%[\da-f]{2})+/gi, withLetters).replace(/\/$/, '');
}

function withLetters(codes: string): string {
  try {
    return decodeURIComponent(codes).replace(/[^\p{L}\p{M}\p{N}]/gu, encodeURIComponent);
  } catch {
    return codes;
  }
}
