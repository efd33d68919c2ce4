/*
 * Edits the title and prompt of an existing job and sends only the fields that differ from it. The
 * form starts from the job's values, and checkedRequest must accept both texts before the changes
 * are gathered. An empty set of changes closes the dialog without a call.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import type { ScheduledJob } from '#shared/service-api/scheduled-jobs.ts';
import { scheduledJobErrorMessage } from '../access/scheduled-job-error-message.ts';
import { useUpdateScheduledJob } from '../access/scheduled-jobs-queries.ts';
import { checkedRequest, type JobRequest, RequestFields } from './request-fields.tsx';
import { ScheduledJobFormDialog } from './scheduled-job-form-dialog.tsx';

const DATA_UI = 'scheduled-job-edit-form';

/** Changes the name and the request of a job, but not its schedule. */
export function EditScheduledJobDialog({ job, onClose }: { job: ScheduledJob; onClose: () => void }) {
  const { t } = useTranslation('scheduledJobs');
  const { mutateAsync: updateJob, isPending } = useUpdateScheduledJob();
  // The job is read only when the dialog is mounted; a job that is refetched later does not
  // overwrite what is being typed.
  const [request, setRequest] = useState<JobRequest>({ title: job.title, prompt: job.prompt });

  const save = () => {
    const checked = checkedRequest(request, t);
    // The toast with the reason has already been shown by checkedRequest.
    if (!checked) return;
    // Texts beyond the limit are cut only if they were edited.
    const body = {
      ...(request.title.trim() !== job.title && { title: checked.title }),
      ...(request.prompt.trim() !== job.prompt && { prompt: checked.prompt }),
    };
    // Spreading false adds no key, so an untouched form leaves the body empty. A stored title of
    // 140 characters that was not edited is equal to job.title and is left out, although
    // checked.title has only 80.
    if (Object.keys(body).length === 0) {
      onClose();
      return;
    }
    // The result is shown even if the dialog has been closed meanwhile.
    updateJob({ jobId: job.id, body }, { onSuccess: onClose }).then(
      () => toast.success(t('toast.updated')),
      (error) => toast.error(scheduledJobErrorMessage(error, t)),
    );
  };
  return (
    <ScheduledJobFormDialog
      onClose={onClose}
      title={t('form.editTitle')}
      description={t('form.editDescription')}
      submitLabel={t('form.save')}
      submitting={isPending}
      onSubmit={save}
      dataUi={DATA_UI}
    >
      <RequestFields request={request} onChange={setRequest} dataUi={DATA_UI} />
    </ScheduledJobFormDialog>
  );
}
