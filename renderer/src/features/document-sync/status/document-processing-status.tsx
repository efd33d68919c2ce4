/*
 * Decides what the page shows of document processing: nothing, a scanning line, a paused card, the
 * full card or the one-line summary. Without figures, only the service and local sync flags
 * decide; with them, the expanded flag does. That flag is an atom written by the effect and by
 * both views, so it outlives an unmount.
 */
import { atom, useAtom, useAtomValue } from 'jotai';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { isLocalSyncingAtom, isServiceAwayAtom } from '#renderer/features/project/documents.ts';
import { processingFiguresAtom } from '../processing-figures.ts';
import { DocumentProcessingCard } from './card.tsx';
import { PausedCard } from './paused.tsx';
import styles from './status.module.css';
import { DocumentProcessingSummary } from './summary.tsx';

const COLLAPSE_DELAY_MS = 3000;

/** Whether the card shows instead of its one line. */
export const isProcessingCardExpandedAtom = atom(false);

interface DocumentProcessingStatusProps {
  onOpenNotificationSettings?(): void;
}

/** How far the documents of the open folder have come. It opens while they are being processed. */
export function DocumentProcessingStatus({ onOpenNotificationSettings }: DocumentProcessingStatusProps) {
  const { t } = useTranslation();
  const stats = useAtomValue(processingFiguresAtom)?.stats;
  const isLocalSyncing = useAtomValue(isLocalSyncingAtom);
  const isServiceAway = useAtomValue(isServiceAwayAtom);
  const [isExpanded, setIsExpanded] = useAtom(isProcessingCardExpandedAtom);
  const isProcessing = stats?.isProcessing ?? false;
  // Remembers that a run was seen, so that only its end starts the timer. Without it, a card
  // opened by hand in a finished folder would close after 3 seconds when the component mounts
  // again.
  const wasProcessing = useRef(false);

  useEffect(() => {
    if (isProcessing) {
      wasProcessing.current = true;
      setIsExpanded(true);
    }
    if (isProcessing || !wasProcessing.current) return;
    wasProcessing.current = false;
    const timer = setTimeout(() => setIsExpanded(false), COLLAPSE_DELAY_MS);
    // Runs when processing resumes within the delay, so the old timer cannot close the card during
    // the new run.
    return () => clearTimeout(timer);
  }, [isProcessing, setIsExpanded]);

  if (!stats) {
    if (isServiceAway) return <PausedCard />;
    return isLocalSyncing ? (
      <p role="status" className={styles.scanning}>
        {t('processingStatus.scanning')}
      </p>
    ) : null;
  }
  // A folder with nothing but invalid files still shows its figures: total 0 with invalid 2 passes
  // this check.
  if (stats.total === 0 && stats.invalid === 0) return null;
  return isExpanded ? (
    <DocumentProcessingCard
      stats={stats}
      onCollapse={() => setIsExpanded(false)}
      onOpenNotificationSettings={onOpenNotificationSettings}
    />
  ) : (
    <DocumentProcessingSummary stats={stats} onExpand={() => setIsExpanded(true)} />
  );
}
