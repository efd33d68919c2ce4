/** The browser session of previews, which shares nothing with the application's own. */
export const PREVIEW_PARTITION = 'code-preview';

/** Previews show pages of this machine alone. */
export function isLocalPreviewUrl(address: string): boolean {
  if (address === 'about:blank') return true;
  const url = URL.parse(address);
  // Chromium and Node.js write host names in lower case.
  return url?.protocol === 'http:' && /^(localhost|.+\.localhost|127\.0\.0\.1|\[::1\])$/.test(url.hostname);
}

/**
 * What somebody wants to see: nothing for the folder's own page, a port, a path or an address. Null for whatever is not
 * on this machine.
 */
export function normalizePreviewUrl(text: string, base: string): string | null {
  const target = text.trim();
  if (target === '') return base;
  if (/^\d{2,5}$/.test(target)) return `http://localhost:${target}/`;
  const url = target.startsWith('/')
    ? URL.parse(target, base)
    : URL.parse(/^[a-z][a-z\d+.-]*:\/\//i.test(target) ? target : `http://${target}`);
  return url && isLocalPreviewUrl(url.href) ? url.href : null;
}

const KEY = 'torvan-preview';
const KEY_AT_END = new RegExp(`[?&]${KEY}=([^&]*)$`);

/** The pages of a folder are shown to whoever brings its key with the first address. */
export function withPreviewKey(address: string, key: string): string {
  const url = new URL(address);
  url.search += `${url.search ? '&' : '?'}${KEY}=${key}`;
  return url.href;
}

/** Takes the key off an address or path. */
export function splitPreviewKey(address: string): { address: string; key?: string } {
  const [end = '', key] = KEY_AT_END.exec(address) ?? [];
  return { address: address.slice(0, address.length - end.length), ...(key && { key }) };
}
