/*
 * Collects a title, a request and a schedule in a dialog and creates a scheduled job from them.
 * The child fields are controlled: they report each change, and the two states here hold what was
 * typed until the form is submitted. Only then is the request checked and the schedule built, and
 * each failure ends in a toast with the dialog still open, so the input is kept.
 */
import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { hasActiveProjectAtom, projectIdAtom } from '#renderer/features/project/project.ts';
import { scheduledJobErrorMessage } from '../access/scheduled-job-error-message.ts';
import { useCreateScheduledJob } from '../access/scheduled-jobs-queries.ts';
import { buildSchedule, type ScheduleError } from './build-schedule.ts';
import { localTimeZone } from './local-time-zone.ts';
import { checkedRequest, type JobRequest, RequestFields } from './request-fields.tsx';
import { defaultSchedule, ScheduleFields } from './schedule-fields.tsx';
import { ScheduledJobFormDialog } from './scheduled-job-form-dialog.tsx';

const DATA_UI = 'scheduled-job-form';

/**
 * The satisfies clause makes the compiler demand a text for each ScheduleError, while as const
 * keeps the keys literal for t.
 */
const errorTexts = {
  time: 'form.timeRequired',
  weekdays: 'form.weekdayRequired',
  dayOfMonth: 'form.dayOfMonthLabel',
  date: 'form.dateRequired',
  past: 'form.runAtPast',
} as const satisfies Record<ScheduleError, string>;

export function CreateScheduledJobDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation(['scheduledJobs', 'settings']);
  const projectId = useAtomValue(projectIdAtom);
  const hasProject = useAtomValue(hasActiveProjectAtom);
  const { mutateAsync: createJob, isPending } = useCreateScheduledJob();
  const [request, setRequest] = useState<JobRequest>({ title: '', prompt: '' });
  const [schedule, setSchedule] = useState(defaultSchedule);

  const create = () => {
    const checked = checkedRequest(request, t);
    // checkedRequest has already told the user what is missing. A missing project needs no toast
    // here, since the form is disabled without one.
    if (!checked || projectId === null) return;
    // The day is kept as typed text, so it becomes a number only here; an empty field gives 0.
    const built = buildSchedule(schedule.kind, { ...schedule, dayOfMonth: Number(schedule.dayOfMonth) });
    if (!built.ok) {
      toast.error(t(errorTexts[built.error]));
      return;
    }
    // Drops the ok flag so that only the schedule's own fields reach the request body, such as
    // cron '0 9 * * 5'.
    const { ok: _ok, ...when } = built;
    createJob(
      { ...checked, ...when, project_id: projectId, timezone: localTimeZone() },
      // Not called if the dialog has been closed meanwhile; the result is shown in any case.
      { onSuccess: onClose },
    ).then(
      () => toast.success(t('toast.created')),
      (error) => toast.error(scheduledJobErrorMessage(error, t)),
    );
  };
  return (
    <ScheduledJobFormDialog
      onClose={onClose}
      title={t('form.createTitle')}
      description={t('form.createDescription')}
      submitLabel={t('form.create')}
      submitting={isPending}
      disabled={projectId === null}
      note={!hasProject && t('settings:noProject')}
      onSubmit={create}
      dataUi={DATA_UI}
    >
      <RequestFields request={request} onChange={setRequest} withPlaceholders dataUi={DATA_UI} />
      <ScheduleFields schedule={schedule} onChange={setSchedule} dataUi={DATA_UI} />
    </ScheduledJobFormDialog>
  );
}
