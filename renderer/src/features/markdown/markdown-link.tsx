import { type ComponentProps, type MouseEvent, useContext } from 'react';
import type { ExtraProps } from 'react-markdown';
import { fragmentName } from '#renderer/shared/links/fragment-name.ts';
import { isRelativeLink, OpenRelativeLink } from '#renderer/shared/links/relative-links.ts';

/** What the sanitiser puts before the names that a document gives its elements. */
const NAME_PREFIX = 'user-content-';

/** Leads to a place of its own text, to a file beside it, or to the browser, which opens new windows. */
export function MarkdownLink({ node: _node, href = '', ...rest }: ComponentProps<'a'> & ExtraProps) {
  const openRelativeLink = useContext(OpenRelativeLink);
  // Its address was refused.
  if (href === '') return <span>{rest.children}</span>;
  if (href.startsWith('#')) return <a {...rest} href={href} onClick={showTarget} />;
  if (openRelativeLink && isRelativeLink(href)) {
    const open = (event: MouseEvent) => {
      event.preventDefault();
      openRelativeLink(href);
    };
    return <a {...rest} href={href} onClick={open} />;
  }
  // Its words may promise another place.
  return <a {...rest} href={href} title={href} target="_blank" rel="noreferrer" />;
}

/** Several texts on a page may use the same names, and the page's own address is no place for them. */
function showTarget(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault();
  const name = fragmentName(event.currentTarget.hash);
  const text = event.currentTarget.closest('.markdown-container');
  const find = (id: string) => text?.querySelector(`[id="${CSS.escape(id)}"]`);
  const target = find(name) ?? find(NAME_PREFIX + name) ?? (text && findHeading(text, name));
  target?.scrollIntoView({ block: 'center' });
}

/** Tables of contents name headings by their words, and a heading that comes again by its number, too. */
function findHeading(text: Element, name: string): Element | undefined {
  const counts = new Map<string, number>();
  return [...text.querySelectorAll('h1, h2, h3, h4, h5, h6')].find((heading) => {
    const words = headingName(heading.textContent);
    const count = counts.get(words) ?? 0;
    counts.set(words, count + 1);
    return (count === 0 ? words : `${words}-${count}`) === name.toLowerCase();
  });
}

/** As the makers of such tables agree: "Prices & terms (2025)" is "prices--terms-2025". */
function headingName(heading: string): string {
  return heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc} -]/gu, '')
    .replaceAll(' ', '-');
}
