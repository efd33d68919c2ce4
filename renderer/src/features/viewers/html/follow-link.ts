/** A link leads to its place in the document, or to the browser; the frame itself goes nowhere. */
export function followLink(event: MouseEvent): void {
  const link = (event.target as Element | null)?.closest?.('a[href], area[href]');
  if (!link) return;
  event.preventDefault();
  const href = link.getAttribute('href') ?? '';
  if (href.startsWith('#')) {
    const name = decodeURIComponent(href.slice(1));
    const { ownerDocument: page } = link;
    (page.getElementById(name) ?? page.getElementsByName(name)[0])?.scrollIntoView();
  } else if (/^(?:https?|mailto):/i.test(href)) void window.torvan.app.openExternal(href);
}
