import { Check, ChevronDown, ChevronRight, Circle, CircleSlash } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Plan } from '#shared/service-api/conversations.ts';
import feedStyles from './activity-feed.module.css';
import styles from './answer-plan.module.css';

interface AnswerPlanProps {
  plan: Plan;
  isRunning: boolean;
}

type Item = Plan['items'][number];

/** How far the steps or tasks of an answer have come. Open while the agent works, then collapsed to one line. */
export function AnswerPlan({ plan, isRunning }: AnswerPlanProps) {
  const { t } = useTranslation('chat');
  const [isToggled, setIsToggled] = useState(false);
  const isOpen = isRunning !== isToggled;
  // Work that an answer left when it ended doesn't go on.
  const items = plan.items.map((item: Item) =>
    item.status === 'in_progress' && !isRunning ? { ...item, status: 'pending' as const } : item,
  );
  const total = items.length;
  const completed = items.filter(({ status }) => status === 'completed').length;
  const current = items.find(({ status }) => status !== 'completed' && status !== 'skipped') ?? items.at(-1);
  const texts = plan.kind === 'tasks' ? 'taskList.status' : 'planStatus';
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <div className={styles.plan} data-ui="chat.plan">
      <button
        type="button"
        className={feedStyles.head}
        title={t('planToggle')}
        aria-expanded={isOpen}
        onClick={() => setIsToggled(!isToggled)}
      >
        {plan.kind === 'tasks' ? (
          <b>{t('taskList.progress', { completed, total })}</b>
        ) : (
          <>
            <b>{t('plan')}</b>
            <span>{t('planProgress', { completed, total, step: current?.title })}</span>
          </>
        )}
        <Chevron size={12} strokeWidth={2} aria-hidden="true" />
      </button>
      {isOpen && (
        <ul aria-label={plan.kind === 'tasks' ? t('taskList.title') : t('plan')}>
          {items.map(({ title, status }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a plan is always told as a whole.
            <li key={i} data-status={status}>
              <StatusIcon status={status} />
              <span>{title}</span>
              <small className={status === 'blocked' || status === 'skipped' ? undefined : 'visually-hidden'}>
                {t(`${texts}.${status}` as 'planStatus.pending')}
              </small>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

function StatusIcon({ status }: Pick<Item, 'status'>) {
  if (status === 'in_progress') return <i className={feedStyles.dot} />;
  const Icon = { pending: Circle, completed: Check, blocked: CircleSlash, skipped: CircleSlash }[status];
  return <Icon size={14} strokeWidth={status === 'completed' ? 2 : 1.75} aria-hidden="true" />;
}
