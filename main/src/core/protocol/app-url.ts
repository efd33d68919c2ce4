/** The application's own pages are served from `app://local/`. */
export const APP_SCHEME = 'app';
const PAGE_HOST = 'local';
export const HTML_DOCUMENT_HOST = 'html-document';

export const PAGE_ORIGIN = `${APP_SCHEME}://${PAGE_HOST}`;
export const HTML_DOCUMENT_ORIGIN = `${APP_SCHEME}://${HTML_DOCUMENT_HOST}`;

/** Whether the address is a page of the application. `/proxy` serves remote files from the same host. */
export function isAppPageUrl(url: string): boolean {
  const { protocol, host, pathname = '' } = URL.parse(url) ?? {};
  return protocol === `${APP_SCHEME}:` && host === PAGE_HOST && /^\/([\w-]+\.html)?$/.test(pathname);
}
