import type { ScheduledRunStatus } from '#shared/service-api/scheduled-jobs.ts';

const finished: readonly ScheduledRunStatus[] = ['completed', 'failed', 'missed', 'skipped'];
const inProgress: readonly ScheduledRunStatus[] = ['queued', 'dispatching', 'running'];

export const isFinishedRunStatus = (status: ScheduledRunStatus) => finished.includes(status);
export const isRunInProgress = ({ status }: { status: ScheduledRunStatus }) => inProgress.includes(status);
