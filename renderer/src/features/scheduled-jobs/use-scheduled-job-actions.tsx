/*
 * Connects the actions for a job to the service calls and tells their outcome in toasts. Running,
 * pausing and resuming go through `follow`, which marks the job as busy until the call has
 * settled. Editing and removing only store the job in state, which opens a dialog; the deletion
 * itself starts when that dialog is confirmed.
 */
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import type { ScheduledJob, ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { scheduledJobErrorMessage } from './access/scheduled-job-error-message.ts';
import {
  useDeleteScheduledJob,
  usePauseScheduledJob,
  useResumeScheduledJob,
  useRunScheduledJobNow,
} from './access/scheduled-jobs-queries.ts';
import { EditScheduledJobDialog } from './editor/edit-scheduled-job-dialog.tsx';

/**
 * The methods return nothing to wait for: success and failure are reported by the hook itself.
 */
export interface ScheduledJobActions {
  runNow(job: ScheduledJob): void;
  togglePause(job: ScheduledJob): void;
  edit(job: ScheduledJob): void;
  remove(job: ScheduledJob): void;
}

/** The actions for a job, and their dialogs, which have to be rendered once. */
export function useScheduledJobActions({ onDeleted }: { onDeleted: (jobId: number) => void }): {
  actions: ScheduledJobActions;
  dialogs: ReactNode;
  busyJobId: number | null;
} {
  const { t } = useTranslation('scheduledJobs');
  // Covers running, pausing and resuming. A deletion shows its progress through `isDeleting` in
  // the dialog.
  const [busyJobId, setBusyJobId] = useState<number | null>(null);
  const [editedJob, setEditedJob] = useState<ScheduledJob | null>(null);
  const [jobToDelete, setJobToDelete] = useState<ScheduledJob | null>(null);
  // The promise of `mutateAsync` settles even when the component has gone, so handlers chained to
  // it still run; callbacks passed to `mutate` would be dropped.
  const { mutateAsync: run } = useRunScheduledJobNow();
  const { mutateAsync: pause } = usePauseScheduledJob();
  const { mutateAsync: resume } = useResumeScheduledJob();
  const { mutateAsync: deleteJob, isPending: isDeleting } = useDeleteScheduledJob();

  const showFailure = (error: unknown) => toast.error(scheduledJobErrorMessage(error, t));

  /** Shows the result even if another job or panel has been opened meanwhile. */
  const follow = async <Answer,>(jobId: number, call: Promise<Answer>, tell: (answer: Answer) => void) => {
    setBusyJobId(jobId);
    // As the second argument, `showFailure` turns a rejected call into a settled one, so the busy
    // mark is cleared after a failure too.
    await call.then(tell, showFailure);
    setBusyJobId(null);
  };

  // A call that succeeds may still bring back a run that failed, so the status decides. 'queued'
  // has its own text, and any other state counts as started.
  const tellHowItBegan = ({ status, error }: ScheduledRun) => {
    if (status === 'failed') toast.error(error ?? t('toast.runFailed'));
    else toast.success(t(status === 'queued' ? 'toast.runQueued' : 'toast.runStarted'));
  };
  const confirmDeletion = () => {
    if (!jobToDelete) return;
    // Only success closes the dialog. After a failure it stays open with the same job, and the
    // deletion can be confirmed again.
    deleteJob(jobToDelete.id).then(() => {
      toast.success(t('toast.deleted'));
      // Another job may have been opened meanwhile.
      setJobToDelete((job) => (job === jobToDelete ? null : job));
      // Uses the job from when the deletion was confirmed, not the one the dialog may show by now.
      onDeleted(jobToDelete.id);
    }, showFailure);
  };

  const actions: ScheduledJobActions = {
    runNow: ({ id }) => void follow(id, run(id), tellHowItBegan),
    togglePause({ id, status }) {
      // Only 'paused' resumes; every other status, including one that isn't known here, leads to a
      // pause.
      if (status === 'paused') void follow(id, resume(id), () => toast.success(t('toast.resumed')));
      else void follow(id, pause(id), () => toast.success(t('toast.paused')));
    },
    edit: setEditedJob,
    remove: setJobToDelete,
  };
  // The edit dialog is mounted per use, while the confirmation stays mounted and is driven by
  // `open`, so its title must cope with no job.
  const dialogs = (
    <>
      {editedJob && <EditScheduledJobDialog job={editedJob} onClose={() => setEditedJob(null)} />}
      <ConfirmDialog
        open={jobToDelete !== null}
        onOpenChange={() => setJobToDelete(null)}
        title={t('deleteConfirm.title')}
        description={t('deleteConfirm.description', { title: jobToDelete?.title })}
        confirmButtonText={t('deleteConfirm.confirm')}
        confirmButtonVariant="danger"
        confirmButtonLoading={isDeleting}
        cancelButtonText={t('form.cancel')}
        keepOpenOnConfirm
        onConfirm={confirmDeletion}
      />
    </>
  );
  return { actions, dialogs, busyJobId };
}
