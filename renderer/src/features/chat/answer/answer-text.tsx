import { useContext, useMemo, useState } from 'react';
import type { Components } from 'react-markdown';
import { MarkdownRenderer } from '#renderer/features/markdown/markdown-renderer.tsx';
import type { StoredResponse } from '#shared/service-api/conversations.ts';
import { BlockEvidence } from '../evidence/block-evidence.tsx';
import { CalculationRecord } from '../evidence/calculation-record.tsx';
import { CitedSource } from '../evidence/cited-source.tsx';
import { AnswerLinksContext, ShowEvidenceContext } from './answer-context.ts';
import { AnswerLink, answerUrls } from './answer-link.tsx';
import styles from './answer-text.module.css';
import { bindReferences } from './bind-references.ts';
import { referencesIn, splitBlocks } from './split-blocks.ts';

/** In characters. In longer answers, the browser lays out only the parts near the view. */
const LONG = 10_000;

const components: Components = { a: AnswerLink };
const remarkPlugins = [bindReferences];

interface AnswerTextProps {
  content: string;
  isGrowing: boolean;
  /** What was calculated for it. */
  calculations?: readonly StoredResponse[];
}

const none: readonly StoredResponse[] = [];

/** The text of an answer. Below each part that cites something stands what it rests on. */
export function AnswerText({ content, isGrowing, calculations = none }: AnswerTextProps) {
  const blocks = useMemo(() => splitBlocks(content), [content]);
  return blocks.map(({ start, text }, i) => (
    <Block
      key={start}
      text={text}
      isLong={content.length > LONG}
      isGrowing={isGrowing && i === blocks.length - 1}
      // Which of several parts they were made for isn't known.
      calculations={blocks.length === 1 ? calculations : none}
    />
  ));
}

interface BlockProps {
  text: string;
  isLong: boolean;
  isGrowing: boolean;
  calculations: readonly StoredResponse[];
}

function Block({ text, isLong, isGrowing, calculations }: BlockProps) {
  const [isOpen, setIsOpen] = useState(false);
  const { conversationId, citations, onRefButtonClick } = useContext(AnswerLinksContext);
  const references = useMemo(() => referencesIn(text), [text]);
  const sources = references.flatMap(({ refId, number }) => {
    const citation = citations.find(({ ref_id }) => ref_id === refId);
    return citation ? { citation, number } : [];
  });
  return (
    <div>
      <ShowEvidenceContext value={setIsOpen}>
        <MarkdownRenderer
          className={isLong ? styles.long : undefined}
          text={text}
          isGrowing={isGrowing}
          components={components}
          remarkPlugins={remarkPlugins}
          urlTransform={answerUrls}
        />
      </ShowEvidenceContext>
      {!isGrowing && sources.length > 0 && (
        <BlockEvidence
          count={sources.length + calculations.length}
          needsCheck={sources.some(({ citation }) => citation.needs_check)}
          isOpen={isOpen}
          onToggle={() => setIsOpen(!isOpen)}
        >
          {sources.map(({ citation, number }) => (
            <CitedSource
              key={citation.ref_id}
              conversationId={conversationId}
              citation={citation}
              number={number}
              onOpenSource={() => onRefButtonClick(citation, number)}
            />
          ))}
          {calculations.map((response) => (
            <CalculationRecord key={response.id} response={response} />
          ))}
        </BlockEvidence>
      )}
    </div>
  );
}
