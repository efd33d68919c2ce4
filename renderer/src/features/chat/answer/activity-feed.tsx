import { ChevronDown, ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import type { Activity } from '#shared/service-api/conversations.ts';
import styles from './activity-feed.module.css';
import { toolIcon, toolLabel } from './tool-names.ts';
import { useElapsedSeconds } from './use-elapsed-seconds.ts';

interface ActivityFeedProps {
  activities: readonly Activity[];
  /** Since when the answer is worked on; nothing once it is over. */
  runningSince?: number;
  /** How long it took. */
  durationMs?: number;
  /** Stands in place of the heading while something special holds the work up. */
  notice?: string;
}

/** What the agent did for an answer: open while it works, then folded into one line. */
export function ActivityFeed({ activities, runningSince, durationMs = 0, notice }: ActivityFeedProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  const [isToggled, setIsToggled] = useState(false);
  const isRunning = runningSince !== undefined;
  const elapsed = useElapsedSeconds(runningSince);
  const isOpen = isRunning !== isToggled && activities.length > 0;
  const seconds = isRunning ? elapsed : Math.round(durationMs / 1000);
  const duration =
    seconds < 60
      ? t('duration.seconds', { seconds })
      : t('duration.minutesSeconds', { minutes: Math.floor(seconds / 60), seconds: seconds % 60 });
  const ended = seconds === 0 ? t('heading.completed') : t('heading.elapsedCompleted', { duration });
  const Chevron = isOpen ? ChevronDown : ChevronRight;

  return (
    <div className={styles.activity}>
      <button
        type="button"
        className={styles.head}
        aria-expanded={isOpen}
        disabled={activities.length === 0}
        onClick={() => setIsToggled(!isToggled)}
      >
        {isRunning && <Spinner size={14} />}
        {notice ?? (isRunning ? `${t('heading.running')} · ${duration}` : ended)}
        {activities.length > 0 && <Chevron size={12} strokeWidth={2} aria-hidden="true" />}
      </button>
      {isOpen && (
        <ul aria-label={t('title')}>
          {activities.map((activity) => (
            <ActivityRow key={activity.id} {...activity} />
          ))}
        </ul>
      )}
    </div>
  );
}

function ActivityRow({ tool, status, detail }: Activity) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  const Icon = toolIcon(tool);
  const label = toolLabel(tool);
  const hasFallenShort = status === 'failed' || status === 'canceled';
  return (
    <li className={hasFallenShort ? styles.failed : undefined}>
      <Icon size={14} strokeWidth={1.75} aria-hidden="true" />
      <span title={detail}>
        {hasFallenShort ? t('toolRow', { label, status: t(`status.${status}`) }) : label}{' '}
        {detail && <em>{detail}</em>}
      </span>
    </li>
  );
}
