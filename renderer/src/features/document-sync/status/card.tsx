/*
 * Shows how far the documents of a folder have been processed, as a card with a title, a progress
 * bar and rows of counts. The figures come in ready-made through stats; the card itself only keeps
 * whether details are shown and which file list is open. Whether work remains and whether the
 * service is away decide between the running, paused and complete looks, and so which notes and
 * rows appear.
 */
import { useAtomValue } from 'jotai';
import { ChevronUp, Clock, CloudOff } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isServiceAwayAtom } from '#renderer/features/project/documents.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { CheckIcon } from '#renderer/shared/components/icons/check-icon.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import type { ProcessingStats } from '../processing-figures.ts';
import { ProcessingFileListPopover } from './files-popover.tsx';
import { formatPercent } from './format-percent.ts';
import { ProcessingStatusGroupRow } from './group-row.tsx';
import { ProcessingNotificationNotice } from './notice.tsx';
import { PausedNote } from './paused.tsx';
import styles from './status.module.css';

interface DocumentProcessingCardProps {
  stats: ProcessingStats;
  onCollapse(): void;
  /**
   * Handed on to the notice, which appears only while work is going on and not paused.
   */
  onOpenNotificationSettings?(): void;
}

export function DocumentProcessingCard({
  stats,
  onCollapse,
  onOpenNotificationSettings,
}: DocumentProcessingCardProps) {
  const { t } = useTranslation();
  // The whole card is the trigger element of the popover, whichever row opened it.
  const ref = useRef<HTMLElement>(null);
  // Matters only during processing, since the result rows show without it afterwards. It keeps its
  // value, so if work starts again the details are open or closed as they were left.
  const [isDetailed, setIsDetailed] = useState(false);
  // One state for both lists, so that at most one is open; undefined means none.
  const [openList, setOpenList] = useState<'failed' | 'invalid'>();
  // The total covers completed, remaining and failed files but not invalid ones. With 8 completed,
  // 2 failed and 5 invalid files the card reads 8 of 10, and it counts as complete because nothing
  // remains.
  const { total, completed, failed, invalid, isProcessing } = stats;
  // An absent service is a pause only while files remain; with nothing left to do the card still
  // shows as complete.
  const isPaused = useAtomValue(isServiceAwayAtom) && isProcessing;
  // Pressing the row of the open list closes it; pressing the other row switches straight over.
  const toggleList = (list: 'failed' | 'invalid') => setOpenList(openList === list ? undefined : list);

  return (
    <section ref={ref} className={styles.card} data-ui="document-processing.card">
      <header className={styles.head}>
        {isPaused ? (
          <CloudOff size={16} aria-hidden="true" />
        ) : isProcessing ? (
          <Spinner />
        ) : (
          <CheckIcon size={16} />
        )}
        <span role="status" className={styles.title}>
          {t(`processingStatus.${isPaused ? 'pausedTitle' : isProcessing ? 'title' : 'completeTitle'}`)}
        </span>
        {isProcessing && <span>{formatPercent(completed, total)}</span>}
        <IconButton
          label={t('processingStatus.collapse')}
          icon={<ChevronUp size={16} />}
          aria-expanded
          className={styles.collapse}
          onClick={onCollapse}
        />
      </header>
      <Progress stats={stats} />
      <div className={styles.foot}>
        <span>
          {t('processingStatus.fileCount', {
            completed: completed.toLocaleString(),
            total: total.toLocaleString(),
          })}
        </span>
        {isProcessing && (
          <button type="button" aria-expanded={isDetailed} onClick={() => setIsDetailed(!isDetailed)}>
            {t(isDetailed ? 'processingStatus.hideDetails' : 'processingStatus.showDetails')}
          </button>
        )}
      </div>
      {isPaused && <PausedNote />}
      {isProcessing && !isPaused && (
        <p className={styles.note}>
          <Clock size={12} aria-hidden="true" />
          {t('processingStatus.noteWithEstimate')}
        </p>
      )}
      {isProcessing && isDetailed && <WorkUnderWay stats={stats} />}
      {(isDetailed || !isProcessing) && (
        <>
          <ProcessingStatusGroupRow name={t('processingStatus.groupCompleted')} value={completed} />
          {failed > 0 && (
            <ProcessingStatusGroupRow
              name={t('processingStatus.groupFailed')}
              value={failed}
              onClick={() => toggleList('failed')}
            />
          )}
          {invalid > 0 && (
            <ProcessingStatusGroupRow
              name={t('processingStatus.groupInvalid')}
              value={invalid}
              muted
              onClick={() => toggleList('invalid')}
            />
          )}
        </>
      )}
      {openList && (
        <ProcessingFileListPopover list={openList} triggerRef={ref} onClose={() => setOpenList(undefined)} />
      )}
      {isProcessing && !isPaused && (
        <ProcessingNotificationNotice onOpenSettings={onOpenNotificationSettings} />
      )}
    </section>
  );
}

/**
 * The three groups take in the five counts of unfinished work, so their values add up to
 * stats.remaining. Failed and invalid files have rows in the card itself.
 */
function WorkUnderWay({ stats }: { stats: ProcessingStats }) {
  const { t } = useTranslation();
  // Waiting and active files share a row: 3 waiting and 1 being read give the value 4, with both
  // numbers kept apart in the sub text.
  const { fileProcessingWaiting, fileReading, uploadWaiting, uploading, serverProcessing } = stats;
  return (
    <>
      <ProcessingStatusGroupRow
        name={t('processingStatus.groupPrepare')}
        value={fileProcessingWaiting + fileReading}
        sub={t('processingStatus.subPrepare', {
          waiting: fileProcessingWaiting.toLocaleString(),
          reading: fileReading.toLocaleString(),
        })}
      />
      <ProcessingStatusGroupRow
        name={t('processingStatus.groupImport')}
        value={uploadWaiting + uploading}
        sub={t('processingStatus.subImport', {
          waiting: uploadWaiting.toLocaleString(),
          importing: uploading.toLocaleString(),
        })}
      />
      <ProcessingStatusGroupRow name={t('processingStatus.groupAnalyze')} value={serverProcessing} />
    </>
  );
}

/** What is done, and behind it what is being worked on. */
function Progress({ stats }: { stats: ProcessingStats }) {
  const { t } = useTranslation();
  // Waiting files are in neither bar. Of 200 files with 50 completed, 4 being read, 6 uploading
  // and 30 at the service, the bars are 25% and (4 + 6 + 30) / 200 = 20% wide. A file falls under
  // one count only, so together the widths stay within 100%.
  const { total, completed, fileReading, uploading, serverProcessing } = stats;
  // An empty total would otherwise give 0 / 0, and NaN is no valid width. The bars use the exact
  // share, while aria-valuenow is rounded down, so 299 of 300 is announced as 99.
  const percentOf = (count: number) => (total === 0 ? 0 : (count / total) * 100);
  return (
    <div
      role="progressbar"
      aria-label={t('processingStatus.progressLabel')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.floor(percentOf(completed))}
      className={styles.progress}
    >
      <i style={{ width: `${percentOf(completed)}%` }} />
      <i style={{ width: `${percentOf(fileReading + uploading + serverProcessing)}%` }} />
    </div>
  );
}
