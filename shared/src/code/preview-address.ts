/** The browser session of previews, apart from everything else that the application opens. */
export const PREVIEW_PARTITION = 'code-preview';

/** Whether a preview may show it: only what this computer itself serves. */
export function isLocalPreviewUrl(address: string): boolean {
  if (address === 'about:blank') return true;
  const url = URL.parse(address);
  if (url?.protocol !== 'http:') return false;
  const host = url.hostname.toLowerCase().replace(/^\[|\]$/g, '');
  return ['localhost', '127.0.0.1', '::1'].includes(host) || host.endsWith('.localhost');
}

/**
 * The address that somebody means: a port, a path of the page at `base`, an address with or without its beginning, or
 * the base itself. Null for what a preview may not show.
 */
export function normalizePreviewUrl(text: string, base: string): string | null {
  const typed = text.trim();
  if (typed === '') return base;
  const url = parse(typed, base);
  return url && isLocalPreviewUrl(url.href) ? url.href : null;
}

function parse(typed: string, base: string): URL | null {
  if (/^\d{2,5}$/.test(typed)) return URL.parse(`http://localhost:${typed}/`);
  if (typed.startsWith('/')) return URL.parse(typed, base);
  return URL.parse(/^[a-z][a-z\d+.-]*:\/\//i.test(typed) ? typed : `http://${typed}`);
}
