import { shell, type WebContents } from 'electron';
import { areaLog } from '#shared/log/area-log.ts';
import { isAppPageUrl } from '../protocol/app-url.ts';

const log = areaLog('WINDOW');

/**
 * Keeps a window on the application's own pages, because every page in it gets the bridge. Links that open a
 * new window go to the browser or the mail program.
 */
export function guardNavigation(page: WebContents): void {
  const stayOnAppPages = (event: { url: string; preventDefault(): void }) => {
    if (!isAppPageUrl(event.url)) event.preventDefault();
  };
  page.on('will-navigate', stayOnAppPages);
  page.on('will-redirect', (event) => {
    if (event.isMainFrame) stayOnAppPages(event);
  });
  page.setWindowOpenHandler(({ url }) => {
    if (/^(https?|mailto):/i.test(url)) {
      shell.openExternal(url).catch((error) => log.warn('외부 링크 열기 실패', error));
    }
    return { action: 'deny' };
  });
}
