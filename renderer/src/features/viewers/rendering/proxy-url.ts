/** Through which a page reads a file of another origin; what the page holds itself needs no way around. */
export function toProxyUrl(url: string): string {
  return /^(?:blob|data):/.test(url) ? url : `./proxy?url=${encodeURIComponent(url)}`;
}
