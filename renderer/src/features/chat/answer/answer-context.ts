import { createContext } from 'react';
import type { Citation } from '#shared/service-api/conversations.ts';

/**
 * What the links in an answer do. They read this from a context, so that the text isn't drawn again when it changes.
 */
export interface AnswerLinks {
  conversationId: string;
  /** The citations that the answer may refer to. */
  citations: readonly Citation[];
  onRefButtonClick(citation: Citation, number: string): void;
  onExternalLinkClick(url: string): void;
}

export const AnswerLinksContext = createContext<AnswerLinks>({
  conversationId: '',
  citations: [],
  onRefButtonClick: () => {},
  onExternalLinkClick: () => {},
});

/** Shows or hides what the part of the answer rests on in which a reference stands. */
export const ShowEvidenceContext = createContext<(change: (isOpen: boolean) => boolean) => void>(() => {});
