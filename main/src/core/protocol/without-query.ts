/** An address as the log may show it: queries carry signatures and tokens. */
export function withoutQuery(url: string): string {
  return url.replace(/[?#].*$/s, '');
}
