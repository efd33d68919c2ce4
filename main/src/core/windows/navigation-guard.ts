import { shell, type WebContents } from 'electron';
import { isAppPageUrl } from '../protocol/app-url.ts';

/**
 * Keeps a window on the application's own pages: whatever page it shows receives the bridge. Links that
 * ask for a new window open in the browser or the mail program.
 */
export function guardNavigation(page: WebContents): void {
  const stayOnAppPages = (event: { url: string; preventDefault(): void }) => {
    if (!isAppPageUrl(event.url)) event.preventDefault();
  };
  page.on('will-navigate', stayOnAppPages);
  page.on('will-redirect', (event) => {
    if (event.isMainFrame) stayOnAppPages(event);
  });
  // Its markup alone would choose the session and the preload script of an embedded page.
  page.on('will-attach-webview', (event) => event.preventDefault());
  page.setWindowOpenHandler(({ url }) => {
    if (/^(https?|mailto):/i.test(url)) {
      shell.openExternal(url).catch((error) => console.warn('[WINDOW] 외부 링크 열기 실패', error));
    }
    return { action: 'deny' };
  });
}
