import { useAtomValue } from 'jotai';
import { type MouseEvent, type ReactNode, useContext } from 'react';
import { useTranslation } from 'react-i18next';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { shownReferenceAtom } from '../citations/open-reference.ts';
import { SourceNote } from '../evidence/source-note.tsx';
import { AnswerLinksContext, ShowEvidenceContext } from './answer-context.ts';
import styles from './reference-mark.module.css';

interface ReferenceMarkProps {
  /** Several for the numbers of neighbouring sources. */
  refIds: readonly string[];
  children: ReactNode;
}

/** The number of a source in an answer, which opens the cited passage. Several numbers open the list of passages. */
export function ReferenceMark({ refIds, children }: ReferenceMarkProps) {
  const { t } = useTranslation('chat');
  const { citations, onRefButtonClick } = useContext(AnswerLinksContext);
  const showEvidence = useContext(ShowEvidenceContext);
  const shown = useAtomValue(shownReferenceAtom);
  const own = refIds.flatMap((id) => citations.find(({ ref_id }) => ref_id === id) ?? []);
  const number = [children].flat().join('');
  const [first, ...others] = own;

  // The citation has not arrived yet, or is missing: then the number is not a link.
  if (!first) return <span className={styles.reference}>{children}</span>;
  const open = (event: MouseEvent) => {
    event.preventDefault();
    if (others.length > 0) showEvidence((isOpen) => !isOpen);
    else onRefButtonClick(first, number);
  };
  return (
    <Tooltip content={<SourceNote citations={own} />}>
      {/* biome-ignore lint/a11y/useValidAnchor: the line could break between a word and a button. */}
      <a
        href="#source"
        className={styles.reference}
        aria-label={
          others.length > 0
            ? t('citationGroup.label', { numbers: number })
            : t('blockEvidence.reference', { number })
        }
        aria-current={(shown !== null && refIds.includes(shown)) || undefined}
        draggable={false}
        onClick={open}
        onAuxClick={(event) => event.preventDefault()}
      >
        {children}
      </a>
    </Tooltip>
  );
}
