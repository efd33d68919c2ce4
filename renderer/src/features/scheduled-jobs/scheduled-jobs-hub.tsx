/*
 * Shows either the list of jobs or the detail of one, depending on whether a job id is selected.
 * One call of the actions hook supplies both screens with the same callbacks and busy id, and its
 * dialogs are rendered beside them, so they outlast a switch between the two.
 */
import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { refreshWording } from './access/scheduled-jobs-cache.ts';
import { useScheduledJobs } from './access/scheduled-jobs-queries.ts';
import { ScheduledJobDetail } from './detail/scheduled-job-detail.tsx';
import { CreateScheduledJobDialog } from './editor/create-scheduled-job-dialog.tsx';
import { defaultJobListView, ScheduledJobList } from './list/scheduled-job-list.tsx';
import styles from './scheduled-jobs-hub.module.css';
import { useScheduledJobActions } from './use-scheduled-job-actions.tsx';

/** The list of jobs of all projects, or a single job. */
export function ScheduledJobsHub() {
  const rootRef = useRef<HTMLDivElement>(null);
  // The effect below returns `refreshWording` as its cleanup, so it doesn't run on mount but when
  // the language changes, and once more on unmount.
  const { language } = useTranslation().i18n;
  const { data: jobs } = useScheduledJobs();
  // Held here because the list is unmounted while a job is open; its view would otherwise be lost
  // on the way back.
  const [view, setView] = useState(defaultJobListView);
  // Only the id is kept, so the detail gets the job from the latest query data, or null when it
  // isn't there.
  const [selectedJobId, setSelectedJobId] = useState<number | null>(null);
  const [isCreating, setIsCreating] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the service's texts depend on the language of the request.
  useEffect(() => refreshWording, [language]);

  /** Focuses the heading of an opened job, and its entry in the list on the way back. */
  const select = (jobId: number | null) => {
    // The other screen has to be in the DOM before the query below looks for its button, hence the
    // synchronous render.
    flushSync(() => setSelectedJobId(jobId));
    // `selectedJobId` is still the value from the render that made this function. Going back from
    // job 12 therefore finds the entry of 12, although the state is null by now.
    const start = jobId === null ? `[data-job-id="${selectedJobId}"] button` : 'button';
    rootRef.current?.querySelector<HTMLElement>(start)?.focus();
  };
  const { actions, dialogs, busyJobId } = useScheduledJobActions({
    // Compares with the selection at the time the deletion ends: if 4 is deleted while 9 is open,
    // 9 stays open.
    onDeleted: (jobId) => setSelectedJobId((selected) => (selected === jobId ? null : selected)),
  });
  return (
    <div ref={rootRef} className={styles.hub} data-ui="scheduled-jobs-hub.root">
      <div className={styles.column}>
        {selectedJobId === null ? (
          <ScheduledJobList
            view={view}
            onViewChange={(changes) => setView({ ...view, ...changes })}
            actions={actions}
            busyJobId={busyJobId}
            onOpen={select}
            onCreate={() => setIsCreating(true)}
          />
        ) : (
          <ScheduledJobDetail
            job={jobs?.find(({ id }) => id === selectedJobId) ?? null}
            actions={actions}
            busy={busyJobId === selectedJobId}
            onBack={() => select(null)}
          />
        )}
      </div>
      {dialogs}
      {isCreating && <CreateScheduledJobDialog onClose={() => setIsCreating(false)} />}
    </div>
  );
}
