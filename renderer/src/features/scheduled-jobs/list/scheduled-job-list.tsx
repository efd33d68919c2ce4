/*
 * Shows the page of scheduled jobs: a header with a button for a new one, a tab with the user's
 * jobs and a tab for templates, which holds a fixed empty state. Tab, sort order and filter belong
 * to the owner, which gets only the changed fields through onViewChange. The jobs come from
 * useScheduledJobs; they are filtered, then sorted, and each becomes a card. Filtering and sorting
 * happen here on the loaded list, so changing them needs no new request.
 */
import { CalendarClock, LayoutTemplate, Plus, RefreshCw } from 'lucide-react';
import { Tabs } from 'radix-ui';
import { useTranslation } from 'react-i18next';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { EmptyState } from '#renderer/shared/components/feedback/empty-state.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { useScheduledJobs } from '../access/scheduled-jobs-queries.ts';
import { LoadFailed } from '../load-failed.tsx';
import type { ScheduledJobActions } from '../use-scheduled-job-actions.tsx';
import { ScheduledJobCard } from './scheduled-job-card.tsx';
import styles from './scheduled-job-list.module.css';
import { type ScheduledJobSort, sortScheduledJobs } from './sort-scheduled-jobs.ts';

interface JobListView {
  tab: 'mine' | 'templates';
  sort: ScheduledJobSort;
  /**
   * A narrower set than the statuses a job can have: a completed job matches neither 'active' nor
   * 'paused' and appears only under 'all'.
   */
  filter: 'all' | 'active' | 'paused';
}

/**
 * The starting view for the owner of the state; this component applies no defaults itself.
 */
export const defaultJobListView: JobListView = { tab: 'mine', sort: 'nextRun', filter: 'all' };

interface ScheduledJobListProps {
  view: JobListView;
  onViewChange: (changes: Partial<JobListView>) => void;
  actions: ScheduledJobActions;
  /**
   * At most one card is marked as busy at a time; null marks none.
   */
  busyJobId: number | null;
  onOpen: (jobId: number) => void;
  onCreate: () => void;
}

export function ScheduledJobList({ onCreate, ...list }: ScheduledJobListProps) {
  const { t } = useTranslation('scheduledJobs');
  // Everything but onCreate stays together in list, as it is passed on to OwnJobs in one piece.
  const { view, onViewChange } = list;
  // Radix reports the chosen tab as a plain string. The cast holds because the triggers are built
  // from the same two names; a new tab must be added to JobListView, to the triggers and to the
  // contents.
  return (
    <>
      <header className={styles.header}>
        <h1 data-ui="scheduled-jobs-hub.title">{t('title')}</h1>
        <Button variant="primary" data-ui="scheduled-jobs-hub.new-button" onClick={onCreate}>
          <Plus size={16} aria-hidden="true" />
          {t('newJob')}
        </Button>
      </header>
      <Tabs.Root value={view.tab} onValueChange={(tab) => onViewChange({ tab: tab as JobListView['tab'] })}>
        <div className={styles.bar}>
          <Tabs.List aria-label={t('title')} className={styles.tabs} data-ui="scheduled-jobs-hub.tabs">
            {(['mine', 'templates'] as const).map((tab) => (
              <Tabs.Trigger
                key={tab}
                value={tab}
                className={styles.tab}
                data-ui={`scheduled-jobs-hub.tab-${tab}`}
              >
                {t(`tabs.${tab}`)}
              </Tabs.Trigger>
            ))}
          </Tabs.List>
          {view.tab === 'mine' && <ListControls {...{ view, onViewChange }} />}
        </div>
        <Tabs.Content value="mine">
          <OwnJobs {...list} />
        </Tabs.Content>
        <Tabs.Content value="templates">
          <EmptyState
            icon={LayoutTemplate}
            title={t('templatesEmpty.title')}
            description={t('templatesEmpty.description')}
            data-ui="scheduled-jobs-hub.templates-empty"
          />
        </Tabs.Content>
      </Tabs.Root>
    </>
  );
}

/**
 * Shown only beside the user's own jobs, as the templates have nothing to filter, sort or reload.
 */
function ListControls({ view, onViewChange }: Pick<ScheduledJobListProps, 'view' | 'onViewChange'>) {
  const { t } = useTranslation('scheduledJobs');
  // isFetching is also true while a list already on screen is being reloaded, so the spinner shows
  // a refresh that leaves the cards in place.
  const { isFetching, refetch } = useScheduledJobs();
  return (
    <div className={styles.controls}>
      <CompactSelect
        ariaLabel={t('filter.label')}
        options={(['all', 'active', 'paused'] as const).map((value) => ({
          value,
          label: t(`filter.${value}`),
        }))}
        value={view.filter}
        onChange={(filter) => onViewChange({ filter })}
      />
      <CompactSelect
        ariaLabel={t('sort.label')}
        options={(['nextRun', 'recent', 'title'] as const).map((value) => ({
          value,
          label: t(`sort.${value}`),
        }))}
        value={view.sort}
        onChange={(sort) => onViewChange({ sort })}
      />
      <IconButton
        label={t('refresh')}
        icon={isFetching ? <Spinner /> : <RefreshCw size={16} />}
        data-ui="scheduled-jobs-hub.refresh-button"
        onClick={() => void refetch()}
      />
    </div>
  );
}

function OwnJobs({ view, actions, busyJobId, onOpen }: Omit<ScheduledJobListProps, 'onCreate'>) {
  const { t, i18n } = useTranslation('scheduledJobs');
  const query = useScheduledJobs();
  const { data: jobs, refetch } = query;
  // The order of these checks matters. A failed first load has no jobs either, so testing for
  // missing data first would show the placeholders instead of the error and its retry button.
  if (hasFailed(query))
    return (
      <LoadFailed data-ui="scheduled-jobs-hub.error" text={t('loadFailed')} onRetry={() => void refetch()} />
    );
  if (!jobs) return <Placeholders />;
  // An account without jobs gets an explanation; jobs that are merely hidden by the filter get the
  // shorter text further down.
  if (jobs.length === 0)
    return (
      <EmptyState
        icon={CalendarClock}
        title={t('empty.title')}
        description={t('empty.description')}
        data-ui="scheduled-jobs-hub.empty"
      />
    );

  // Produces a new array, so the loaded list stays untouched for the next choice of filter.
  const filteredJobs = jobs.filter(({ status }) => view.filter === 'all' || status === view.filter);
  if (filteredJobs.length === 0)
    return (
      <p className={styles.emptyFiltered} data-ui="scheduled-jobs-hub.empty-filtered">
        {t('emptyFiltered')}
      </p>
    );
  // The language of the page goes into the sorting, because titles are compared by its rules.
  return (
    <div data-ui="scheduled-jobs-hub.list">
      {sortScheduledJobs(filteredJobs, view.sort, i18n.language).map((job) => (
        <ScheduledJobCard
          key={job.id}
          job={job}
          actions={actions}
          busy={busyJobId === job.id}
          onOpen={() => onOpen(job.id)}
        />
      ))}
    </div>
  );
}

function Placeholders() {
  // Three empty rows stand in for the cards until the first answer; aria-busy tells assistive
  // technology that the content is still to come.
  return (
    <div className={styles.placeholders} aria-busy="true" data-ui="scheduled-jobs-hub.loading">
      {[0, 1, 2].map((each) => (
        <div key={each}>
          <span />
          <span />
          <span />
        </div>
      ))}
    </div>
  );
}
