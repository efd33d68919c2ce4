import { type ComponentProps, type MouseEvent, useContext } from 'react';
import { defaultUrlTransform, type ExtraProps, type UrlTransform } from 'react-markdown';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { hasPreview, LinkCard } from '#renderer/shared/links/link-card.tsx';
import { readableAddress } from '#renderer/shared/links/readable-address.ts';
import { AnswerLinksContext } from './answer-context.ts';
import { CITATION } from './bind-references.ts';
import { ReferenceMark } from './reference-mark.tsx';

const ARTIFACT = 'artifact:';

/** Allows the addresses of citations and files, which Markdown would remove. */
export const answerUrls: UrlTransform = (url, key) =>
  key === 'href' && (url.startsWith(CITATION) || url.startsWith(ARTIFACT)) ? url : defaultUrlTransform(url);

/** A link in an answer, to a source or to an external page. */
export function AnswerLink({ node: _node, href = '', children, ...rest }: ComponentProps<'a'> & ExtraProps) {
  const { onExternalLinkClick } = useContext(AnswerLinksContext);
  if (href.startsWith(CITATION)) {
    return <ReferenceMark refIds={href.slice(CITATION.length).split(',')}>{children}</ReferenceMark>;
  }
  // The file has its own card below the answer.
  if (href.startsWith(ARTIFACT)) return <strong>{children}</strong>;
  const open = (event: MouseEvent) => {
    event.preventDefault();
    onExternalLinkClick(href);
  };
  // All of it: what the agent has read may stand behind the name of the site, and leaves with the click.
  const address = readableAddress(href);
  const isNamed = typeof children === 'string' && children.includes(address);
  const isPage = hasPreview(href);
  const link = (
    <a {...rest} href={href} title={isPage ? undefined : href} onClick={open}>
      {children}
      {address && !isNamed && ` (${address})`}
    </a>
  );
  if (!isPage) return link;
  return (
    <Tooltip interactive placement="bottom" content={<LinkCard address={href} />}>
      {link}
    </Tooltip>
  );
}
