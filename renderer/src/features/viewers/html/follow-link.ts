import { fragmentName } from '#renderer/shared/links/fragment-name.ts';
import { openExternalLink } from '#renderer/shared/links/open-external-link.ts';
import { isRelativeLink } from '#renderer/shared/links/relative-links.ts';

const XLINK = 'http://www.w3.org/1999/xlink';

/** A link leads to its place in the document, to a file beside it, or to the browser; the frame itself goes nowhere. */
export function followLink(event: MouseEvent, openRelativeLink?: (address: string) => void): void {
  const link = (event.target as Element | null)?.closest?.('a, area');
  if (!link) return;
  event.preventDefault();
  // Older drawings write their addresses in their own way.
  const href = link.getAttribute('href') ?? link.getAttributeNS(XLINK, 'href') ?? '';
  if (href.startsWith('#')) {
    const name = fragmentName(href);
    const { ownerDocument: page } = link;
    (page.getElementById(name) ?? page.getElementsByName(name)[0])?.scrollIntoView();
  } else if (/^(?:https?|mailto):/i.test(href)) void openExternalLink(href);
  else if (isRelativeLink(href)) openRelativeLink?.(href);
}
