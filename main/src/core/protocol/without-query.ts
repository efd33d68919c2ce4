/** Removes the query from an address before it is logged: it may contain signatures and tokens. */
export function withoutQuery(url: string): string {
  return url.replace(/[?#].*$/s, '');
}
