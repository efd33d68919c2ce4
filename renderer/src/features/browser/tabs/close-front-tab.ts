import { pageStore } from '#renderer/shared/page-store.ts';
import { activeBrowserTabAtom, browserTabsAtom, closeBrowserTab } from './browser-tab-store.ts';
import { focusBrowserPage } from './tab-pages.ts';

/** Closes the web page on view, unless it is the only one: that stays for the next time the browser opens. */
export function closeFrontTab(): boolean {
  const front = pageStore.get(activeBrowserTabAtom);
  if (!front || pageStore.get(browserTabsAtom).length === 1) return false;
  const hadFocus = document.activeElement?.closest('webview');
  closeBrowserTab(front.id);
  const next = pageStore.get(activeBrowserTabAtom);
  if (hadFocus && next) focusBrowserPage(next.id);
  return true;
}
