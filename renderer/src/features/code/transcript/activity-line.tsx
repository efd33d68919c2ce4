import { useTranslation } from 'react-i18next';
import { useElapsedSeconds } from '#renderer/features/chat/activity/use-elapsed-seconds.ts';
import type { CodeViewState } from '../session/transcript-reducer.ts';
import { formatElapsed } from './format-elapsed.ts';
import styles from './steps.module.css';

export type Activity = Pick<CodeViewState, 'phase' | 'retry' | 'since'>;

/** Shows what the running turn is doing, and for how long it has been running. */
export function ActivityLine({ phase, retry, since, isWaiting }: Activity & { isWaiting: boolean }) {
  const { t } = useTranslation('code', { keyPrefix: 'activity' });
  const elapsed = useElapsedSeconds(since);
  const shown = isWaiting ? 'approval' : retry ? 'retrying' : phase;
  const trouble = isWaiting ? undefined : retry?.error;
  return (
    <p data-ui="code.activity" data-phase={shown} className={styles.step}>
      <i className={styles.dot} data-status={isWaiting ? 'waiting' : 'running'} />
      <span role="status">{t(shown, { attempt: retry?.attempt })}</span>
      <span className={styles.elapsed}>{formatElapsed(elapsed)}</span>
      {trouble && (
        <span className={styles.trouble} title={trouble}>
          {trouble}
        </span>
      )}
    </p>
  );
}
