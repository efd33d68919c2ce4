import type { Event, WebContentsWillRedirectEventParams } from 'electron';
import { pause } from '../../../core/async/pause.ts';
import { isPublicWebUrl } from '../public-address.ts';
import { BrowserToolError } from '../tool-error.ts';
import type { PageConsent } from './consent/page-consent.ts';
import type { ToolCall } from './tool-call.ts';

const ANSWERS_WITHIN_MS = 10_000;
const LOADS_WITHIN_MS = 30_000;
const FOLLOWS_WITHIN_MS = 8_000;

/** Opens a URL. A page that is still loading after the time limit is used as far as it has loaded. */
export async function navigate(call: ToolCall, consent: PageConsent, url: string): Promise<void> {
  if (!isPublicWebUrl(url)) throw new BrowserToolError('blocked_url');
  consent.requireVisit(call, url);
  await endHanging(call);
  await consent.requireLeaving(call);
  await consent.beginStep(call, undefined, { isLink: true });
  const { guest, signal } = call;
  let refusal: unknown;
  const decide = (redirect: Event<WebContentsWillRedirectEventParams>) => {
    if (redirect.defaultPrevented) refusal = new BrowserToolError('blocked_url');
    else if (redirect.isMainFrame) {
      try {
        consent.requireRedirect(call, url, redirect.url);
      } catch (error) {
        refusal = error;
        redirect.preventDefault();
      }
    }
  };
  guest.on('will-redirect', decide);
  const loading = guest.loadURL(url).catch(({ code = 'unknown' }: { code?: string }) => {
    if (refusal) throw refusal;
    if (code === 'ERR_BLOCKED_BY_CLIENT') throw new BrowserToolError('blocked_url');
    // Another navigation has taken its place, such as a redirect by a script.
    if (code !== 'ERR_ABORTED') throw new BrowserToolError('navigation_failed', code);
  });
  try {
    await Promise.race([loading, pause(LOADS_WITHIN_MS, signal)]);
  } finally {
    guest.off('will-redirect', decide);
  }
}

export async function goBack(call: ToolCall, consent: PageConsent): Promise<void> {
  const { navigationHistory } = call.guest;
  if (!navigationHistory.canGoBack()) throw new BrowserToolError('no_history');
  const { url } = navigationHistory.getEntryAtIndex(navigationHistory.getActiveIndex() - 1);
  // The first entry of every tab.
  if (url === 'about:blank') throw new BrowserToolError('no_history');
  if (!isPublicWebUrl(url)) throw new BrowserToolError('blocked_url');
  await endHanging(call);
  await consent.requireLeaving(call);
  await consent.beginStep(call, undefined, { isLink: true });
  navigationHistory.goBack();
}

/**
 * Ends the process of a hanging page, because the browser can't leave such a page while DevTools is attached.
 */
async function endHanging(call: ToolCall): Promise<void> {
  if (call.guest.isCrashed()) return;
  const answer = call.page.send('Runtime.evaluate', { expression: '0' }).then(() => true);
  const isAlive = await Promise.race([answer, pause(ANSWERS_WITHIN_MS, call.signal)]);
  if (!isAlive) await call.endPage();
}

/** Waits for the page to react to an action and to load, for some seconds at most. */
export async function settle({ guest, signal }: ToolCall): Promise<void> {
  await pause(300, signal);
  for (let waited = 0; guest.isLoading() && waited < FOLLOWS_WITHIN_MS; waited += 100)
    await pause(100, signal);
  await pause(200, signal);
}
