import i18next from 'i18next';
import { areaLog } from '#shared/log/area-log.ts';
import type { ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { projectIdOfJob } from './scheduled-jobs-cache.ts';

const log = areaLog('SCHEDULED_JOBS');

/** Shows a desktop notification with the result of a run. A click opens its conversation. */
export function announceScheduledRun({ id, job_id, job_title, status, conversation_id }: ScheduledRun): void {
  log.info('실행 종결 알림', {
    runId: id,
    jobId: job_id,
    status,
    conversationId: conversation_id,
  });
  // All windows receive the run, and only one may announce it.
  const key = `scheduled-run:${id}`;
  const { title, body } = scheduledRunNotificationTexts(status, job_title);
  if (conversation_id === null) {
    void window.torvan.app.showNotification(title, body, key);
    return;
  }
  const target = { conversationId: String(conversation_id), projectId: projectIdOfJob(job_id) };
  void window.torvan.app.showConversationNotification({ title, body, target, key });
}

function scheduledRunNotificationTexts(status: ScheduledRun['status'], jobTitle: string | null) {
  const t = i18next.getFixedT(null, 'scheduledJobs', 'notification');
  const title = jobTitle?.trim() || t('untitled');
  switch (status) {
    case 'failed':
      return { title: t('failedTitle', { title }), body: t('failedBody') };
    case 'missed':
      return { title: t('missedTitle', { title }), body: t('missedBody') };
    case 'skipped':
      return { title: t('skippedTitle', { title }), body: t('missedBody') };
    default:
      return { title: t('completedTitle', { title }), body: t('completedBody') };
  }
}
