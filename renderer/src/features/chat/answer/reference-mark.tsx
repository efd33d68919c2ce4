import { useAtomValue } from 'jotai';
import { type MouseEvent, type ReactNode, useContext } from 'react';
import { useTranslation } from 'react-i18next';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { shownReferenceAtom } from '../citations/open-reference.ts';
import { AnswerLinksContext } from './answer-context.ts';
import styles from './reference-mark.module.css';
import { SourceNote } from './source-note.tsx';

/** The number of a source in an answer, which opens the cited passage. */
export function ReferenceMark({ refId, children }: { refId: string; children: ReactNode }) {
  const { t } = useTranslation('chat');
  const { citations, onRefButtonClick } = useContext(AnswerLinksContext);
  const isShown = useAtomValue(shownReferenceAtom) === refId;
  const citation = citations.find(({ ref_id }) => ref_id === refId);
  const number = String(children);

  // The citation has not arrived yet, or is missing: then the number is not a link.
  if (!citation) return <span className={styles.reference}>{children}</span>;
  const open = (event: MouseEvent) => {
    event.preventDefault();
    onRefButtonClick(citation, number);
  };
  return (
    <Tooltip content={<SourceNote citation={citation} />}>
      {/* biome-ignore lint/a11y/useValidAnchor: the line could break between a word and a button. */}
      <a
        href="#source"
        className={styles.reference}
        aria-label={t('blockEvidence.reference', { number })}
        aria-current={isShown || undefined}
        draggable={false}
        onClick={open}
        onAuxClick={(event) => event.preventDefault()}
      >
        {children}
      </a>
    </Tooltip>
  );
}
