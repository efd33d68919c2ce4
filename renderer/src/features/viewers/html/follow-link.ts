import { fragmentName } from '#renderer/shared/links/fragment-name.ts';
import { openExternalLink } from '#renderer/shared/links/open-external-link.ts';
import { isRelativeLink } from '#renderer/shared/links/relative-links.ts';

const XLINK = 'http://www.w3.org/1999/xlink';

/** Opens a link: a place in the document, a file beside it, or an address in the browser. The frame never navigates. */
export function followLink(event: MouseEvent, openRelativeLink?: (address: string) => void): void {
  const link = (event.target as Element | null)?.closest?.('a, area');
  if (!link) return;
  event.preventDefault();
  // SVG links may use the older attribute "xlink:href".
  const href = link.getAttribute('href') ?? link.getAttributeNS(XLINK, 'href') ?? '';
  if (href.startsWith('#')) {
    const name = fragmentName(href);
    const { ownerDocument: page } = link;
    (page.getElementById(name) ?? page.getElementsByName(name)[0])?.scrollIntoView();
  } else if (/^(?:https?|mailto):/i.test(href)) void openExternalLink(href);
  else if (isRelativeLink(href)) openRelativeLink?.(href);
}
