/*
 * Draws three processing figures as a single button that hands its press to `onExpand`. The middle
 * one shows `remaining` in either case, but while the service is away it is named as waiting and
 * loses its busy style.
 */
import { useAtomValue } from 'jotai';
import { ChevronDown } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { isServiceAwayAtom } from '#renderer/features/project/documents.ts';
import type { ProcessingStats } from '../processing-figures.ts';
import styles from './status.module.css';

interface DocumentProcessingSummaryProps {
  stats: ProcessingStats;
  onExpand(): void;
}

/** The figures in one line. */
export function DocumentProcessingSummary({ stats, onExpand }: DocumentProcessingSummaryProps) {
  const { t } = useTranslation();
  // Both parts are needed: when no processing is under way, an absent service holds nothing up,
  // and the summary keeps its usual names.
  const isPaused = useAtomValue(isServiceAwayAtom) && stats.isProcessing;
  // The names also serve as React keys, so the translations of the three must differ.
  const figures: { name: string; value: number; isBusy?: boolean }[] = [
    { name: t('processingStatus.summaryCompleted'), value: stats.completed },
    isPaused
      ? { name: t('processingStatus.summaryWaiting'), value: stats.remaining }
      : { name: t('processingStatus.summaryProcessing'), value: stats.remaining, isBusy: stats.isProcessing },
    { name: t('processingStatus.summaryFailed'), value: stats.failed },
  ];
  return (
    <button
      type="button"
      aria-expanded={false}
      aria-label={t('processingStatus.expand')}
      className={styles.summary}
      data-ui="document-processing.summary"
      onClick={onExpand}
    >
      {figures.map(({ name, value, isBusy }) => (
        <span key={name} className={isBusy ? styles.busy : undefined}>
          {name} <b data-zero={value === 0 || undefined}>{value.toLocaleString()}</b>
        </span>
      ))}
      <ChevronDown size={12} aria-hidden="true" />
    </button>
  );
}
