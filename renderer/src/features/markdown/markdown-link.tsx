import type { ComponentProps, MouseEvent } from 'react';
import type { ExtraProps } from 'react-markdown';
import { fragmentName } from '#renderer/shared/fragment-name.ts';

/** What the sanitiser puts before the names that a document gives its elements. */
const NAME_PREFIX = 'user-content-';

/** Leads to a place of its own text, or out of the application, which opens new windows in the browser. */
export function MarkdownLink({ node: _node, href = '', ...rest }: ComponentProps<'a'> & ExtraProps) {
  // Its address was refused.
  if (href === '') return <span>{rest.children}</span>;
  if (href.startsWith('#')) return <a {...rest} href={href} onClick={showTarget} />;
  return <a {...rest} href={href} target="_blank" rel="noreferrer" />;
}

/** Several texts on a page may use the same names, and the page's own address is no place for them. */
function showTarget(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault();
  const name = fragmentName(event.currentTarget.hash);
  const text = event.currentTarget.closest('.markdown-container');
  const find = (id: string) => text?.querySelector(`[id="${CSS.escape(id)}"]`);
  (find(name) ?? find(NAME_PREFIX + name))?.scrollIntoView({ block: 'center' });
}
