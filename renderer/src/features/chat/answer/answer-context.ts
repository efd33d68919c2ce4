import { createContext } from 'react';
import type { Citation } from '#shared/service-api/conversations.ts';

/** What the links of an answer lead to. Read by the marks themselves, so that texts are not drawn anew for it. */
export interface AnswerLinks {
  /** Those that the answer may refer to. */
  citations: readonly Citation[];
  onRefButtonClick(citation: Citation, number: string): void;
  onExternalLinkClick(url: string): void;
}

export const AnswerLinksContext = createContext<AnswerLinks>({
  citations: [],
  onRefButtonClick: () => {},
  onExternalLinkClick: () => {},
});
