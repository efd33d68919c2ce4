import { createContext } from 'react';
import type { Citation } from '#shared/service-api/conversations.ts';

/**
 * What the links in an answer do. They read this from a context, so that the text isn't drawn again when it changes.
 */
export interface AnswerLinks {
  /** The citations that the answer may refer to. */
  citations: readonly Citation[];
  onRefButtonClick(citation: Citation, number: string): void;
  onExternalLinkClick(url: string): void;
}

export const AnswerLinksContext = createContext<AnswerLinks>({
  citations: [],
  onRefButtonClick: () => {},
  onExternalLinkClick: () => {},
});
