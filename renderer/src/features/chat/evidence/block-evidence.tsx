import { ChevronDown, ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import styles from './block-evidence.module.css';

interface BlockEvidenceProps {
  /** The number of sources. */
  count: number;
  /** Whether a check could not confirm what one of them is cited for. */
  needsCheck?: boolean;
  isOpen: boolean;
  onToggle(): void;
  /** The sources, which are only asked for once somebody wants to see them. */
  children: ReactNode;
}

/** A line below a part of an answer, which opens to show what that part rests on. */
export function BlockEvidence({ count, needsCheck = false, isOpen, onToggle, children }: BlockEvidenceProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'blockEvidence' });
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <section className={styles.evidence} data-ui="chat.evidence">
      <div className={styles.head}>
        <button type="button" aria-expanded={isOpen} onClick={onToggle}>
          {t('show', { count })}
          <Chevron size={12} strokeWidth={2} aria-hidden="true" />
        </button>
        {needsCheck && (
          <Tooltip content={t('needsCheckDescription')}>
            <StateLabel tone="late">{t('needsCheck')}</StateLabel>
          </Tooltip>
        )}
      </div>
      {isOpen && children}
    </section>
  );
}
