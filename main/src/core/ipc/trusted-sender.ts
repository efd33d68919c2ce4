import type { WebFrameMain } from 'electron';
import { isAppPageUrl } from '../protocol/app-url.ts';

/**
 * Whether a message comes from a page of the application itself. A frame inside a page, a page from
 * elsewhere and a frame that has gone meanwhile are not heard: the bridge opens files and runs programs.
 */
export function isTrustedSender({ senderFrame }: { readonly senderFrame: WebFrameMain | null }): boolean {
  return senderFrame !== null && senderFrame.parent === null && isAppPageUrl(senderFrame.url);
}
