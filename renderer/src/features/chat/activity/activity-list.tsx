import { ChevronDown, ChevronRight } from 'lucide-react';
import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  type ActivityStep,
  arrangeActivities,
  type CallGroup,
  countCalls,
  type ShownActivity,
} from './activity-entries.ts';
import styles from './activity-feed.module.css';
import { CallRow } from './call-row.tsx';
import { isCommand, toolIcon, toolLabel } from './tool-names.ts';
import { useGroupStatus } from './use-group-status.ts';

/** How many entries stay visible while the agent works. Earlier ones are collapsed. */
const LATEST = 2;

interface ActivityListProps {
  activities: readonly ShownActivity[];
  isRunning: boolean;
}

/** The steps, groups and calls of an answer, as items of a list. */
export const ActivityList = memo(function ActivityList({ activities, isRunning }: ActivityListProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  const [showsEarlier, setShowsEarlier] = useState(false);
  const entries = arrangeActivities(activities);
  // A single entry isn't collapsed, because the line in its place would be as high.
  const folded = isRunning && !showsEarlier && entries.length > LATEST + 1 ? entries.length - LATEST : 0;
  const count = entries.slice(0, folded).reduce((sum, entry) => sum + countCalls(entry), 0);
  return (
    <>
      {folded > 0 && (
        <li>
          <button type="button" className={styles.row} onClick={() => setShowsEarlier(true)}>
            <ChevronRight size={12} strokeWidth={2} className={styles.fold} aria-hidden="true" />
            <span className={styles.text}>{t('history', { count })}</span>
          </button>
        </li>
      )}
      {entries
        .slice(folded)
        .map((entry, i, { length }) =>
          'groups' in entry ? (
            <StepRow key={entry.id} {...entry} isLast={i === length - 1} />
          ) : (
            <GroupRow key={entry.id} {...entry} />
          ),
        )}
    </>
  );
});

/** A step, which is open at first if it is the last one. */
function StepRow({ title, groups, isLast }: ActivityStep & { isLast: boolean }) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.step' });
  const [isToggled, setIsToggled] = useState(false);
  const isOpen = isLast !== isToggled;
  const calls = groups.flatMap((group) => group.calls);
  const commands = calls.filter(({ tool }) => isCommand(tool)).length;
  const others = calls.length - commands;
  const counts = [
    commands > 0 ? t('commands', { count: commands }) : [],
    others > 0 ? t('tools', { count: others }) : [],
  ]
    .flat()
    .join(' · ');
  const last = toolLabel(calls.at(-1)?.tool ?? '');
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <li>
      <button
        type="button"
        className={styles.row}
        aria-expanded={isOpen}
        title={isOpen ? t('collapse') : t('expand')}
        onClick={() => setIsToggled(!isToggled)}
      >
        <Chevron size={12} strokeWidth={2} className={styles.fold} aria-hidden="true" />
        <span className={`${styles.text} ${styles.title}`}>
          {title ?? t('untitled', { calls: counts, last })}
        </span>
        {title && <span className={styles.time}>{counts}</span>}
      </button>
      {isOpen && (
        <ul className={styles.inner}>
          {groups.map((group) => (
            <GroupRow key={group.id} {...group} />
          ))}
        </ul>
      )}
    </li>
  );
}

function GroupRow({ tool, calls }: CallGroup) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  const status = useGroupStatus(calls);
  const [isOpen, setIsOpen] = useState(false);
  const [first, ...others] = calls;
  if (first && others.length === 0) return <CallRow call={first} />;
  const Icon = toolIcon(tool);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <li>
      <button type="button" className={styles.row} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <Icon size={14} strokeWidth={1.75} aria-hidden="true" />
        <span className={styles.text}>
          {t('toolGroup', { label: toolLabel(tool), count: calls.length, status })}
        </span>
        <Chevron size={12} strokeWidth={2} aria-hidden="true" />
      </button>
      {isOpen && (
        <ul className={styles.inner}>
          {calls.map((call) => (
            <CallRow key={call.id} call={call} isInGroup />
          ))}
        </ul>
      )}
    </li>
  );
}
