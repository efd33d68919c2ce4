import { type ComponentProps, type MouseEvent, useContext } from 'react';
import { defaultUrlTransform, type ExtraProps, type UrlTransform } from 'react-markdown';
import { AnswerLinksContext } from './answer-context.ts';
import { CITATION } from './bind-references.ts';
import { ReferenceMark } from './reference-mark.tsx';

const ARTIFACT = 'artifact:';

/** Lets the addresses through that only answers know. */
export const answerUrls: UrlTransform = (url, key) =>
  key === 'href' && (url.startsWith(CITATION) || url.startsWith(ARTIFACT)) ? url : defaultUrlTransform(url);

/** Leads to a source, or out of the application. */
export function AnswerLink({ node: _node, href = '', children, ...rest }: ComponentProps<'a'> & ExtraProps) {
  const { onExternalLinkClick } = useContext(AnswerLinksContext);
  if (href.startsWith(CITATION)) {
    return <ReferenceMark refId={href.slice(CITATION.length)}>{children}</ReferenceMark>;
  }
  // Its card stands below the answer.
  if (href.startsWith(ARTIFACT)) return <strong>{children}</strong>;
  const open = (event: MouseEvent) => {
    event.preventDefault();
    onExternalLinkClick(href);
  };
  // Its words may promise another place, and the address may carry what the agent has read.
  return (
    <a {...rest} href={href} title={href} onClick={open}>
      {children}
    </a>
  );
}
