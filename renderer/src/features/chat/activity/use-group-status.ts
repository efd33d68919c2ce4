import { useTranslation } from 'react-i18next';
import type { Activity } from '#shared/service-api/conversations.ts';

const states = ['completed', 'running', 'failed', 'canceled'] as const;

/** Describes how many calls of a group have completed, run, failed or were canceled. */
export function useGroupStatus(calls: readonly Activity[]): string {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.toolGroupSummary' });
  const all = (state: Activity['status']) => calls.every(({ status }) => status === state);
  if (all('failed')) return t('allFailed');
  if (all('canceled')) return t('allCanceled');
  return states
    .flatMap((state) => {
      const count = calls.filter(({ status }) => status === state).length;
      return count > 0 ? t(state, { count }) : [];
    })
    .join(' · ');
}
