import type { WebFrameMain } from 'electron';
import { isAppPageUrl } from '../protocol/app-url.ts';

/**
 * Whether the message comes from the top frame of one of the application's own pages. All others are
 * rejected, because the bridge can open files and run programs.
 */
export function isTrustedSender({ senderFrame }: { readonly senderFrame: WebFrameMain | null }): boolean {
  return senderFrame !== null && senderFrame.parent === null && isAppPageUrl(senderFrame.url);
}
