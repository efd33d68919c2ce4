/*
 * Records the runs of jobs, from waiting to their end, and whether the user has seen them. A run
 * is added as queued, gets its task in markRunning() and is closed by end(), which knows it only
 * by that task; a missed or skipped one is closed from the start. Whether a run is over is read
 * from its finishing time. The title is copied into the run, so renaming the job doesn't change
 * its earlier runs.
 */
import type { ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import type { Database } from '../storage/database.ts';
import type { StoredJob } from './job-store.ts';

/** The most runs in a list. */
const LISTED = 100;

/**
 * Also the keys of the sentences that explain the failure to the user.
 */
export type RunFailure = 'failed' | 'canceled';

export interface StoredRun extends Omit<ScheduledRun, 'error'> {
  error: RunFailure | null;
}

/** The numbers of runs that the list of jobs shows. */
export interface RunCounts {
  /**
   * Finished runs that aren't marked as seen, whatever their outcome.
   */
  unseen_runs: number;
  /**
   * Failed runs since the last completed one. Missed and skipped runs neither add to it nor reset
   * it.
   */
  consecutive_failures: number;
}

export class RunStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  /** A missed or skipped run is stored as finished. */
  add(
    job: StoredJob,
    run: Pick<StoredRun, 'trigger' | 'scheduled_for'> & { status: 'queued' | 'missed' | 'skipped' },
  ): StoredRun {
    const finishedAt = run.status === 'queued' ? null : new Date().toISOString();
    return this.#sql.get<StoredRun>`
      insert into scheduled_runs (account_id, job_id, job_title, trigger, status, scheduled_for, finished_at)
      values (${job.account_id}, ${job.id}, ${job.title}, ${run.trigger}, ${run.status}, ${run.scheduled_for},
        ${finishedAt})
      returning *` as StoredRun;
  }

  byId(id: number): StoredRun | undefined {
    return this.#sql.get<StoredRun>`select * from scheduled_runs where id = ${id}`;
  }

  /**
   * The run that was added first comes first.
   */
  queued(): StoredRun[] {
    return this.#sql.all<StoredRun>`
      select * from scheduled_runs where status = 'queued' order by id`;
  }

  /**
   * end() and titleOf() find a run by this task id, so they have to come later. A second call for
   * the same run replaces its task, conversation and start.
   */
  markRunning(id: number, taskId: string, conversationId: number): void {
    this.#sql.run`
      update scheduled_runs set status = 'running', task_id = ${taskId}, conversation_id = ${conversationId},
        started_at = ${new Date().toISOString()}
      where id = ${id}`;
  }

  /** Counts another attempt for runs that the end of the service has interrupted. They start again. */
  countRestart(): void {
    this.#sql.run`update scheduled_runs set attempt = attempt + 1 where status = 'running'`;
  }

  /** Does nothing for tasks that answer a question of the user. */
  end(taskId: string, failure?: RunFailure): void {
    // A canceled run gets the status 'failed' as well; only the error tells them apart.
    this.#sql.run`
      update scheduled_runs set status = ${failure ? 'failed' : 'completed'}, error = ${failure ?? null},
        finished_at = ${new Date().toISOString()}
      where task_id = ${taskId}`;
  }

  /**
   * Empty for a task that belongs to no run.
   */
  titleOf(taskId: string): string {
    return (this.#sql.get`select job_title from scheduled_runs where task_id = ${taskId}`?.job_title ??
      '') as string;
  }

  /**
   * Queued runs count too, as they have no finishing time yet.
   */
  isBusy(jobId: number): boolean {
    return !!this.#sql.get`select 1 from scheduled_runs where job_id = ${jobId} and finished_at is null`;
  }

  ofJob(jobId: number): StoredRun[] {
    return this.#sql.all<StoredRun>`
      select * from scheduled_runs where job_id = ${jobId} order by id desc
      limit ${LISTED}`;
  }

  ofAccount(accountId: number): StoredRun[] {
    return this.#sql.all<StoredRun>`
      select * from scheduled_runs where account_id = ${accountId}
      order by id desc limit ${LISTED}`;
  }

  /** Those that ended since then, the latest first. */
  finished(accountId: number, since: string, limit: number): StoredRun[] {
    // A run that ended exactly at `since` is included, so asking again from the same moment can
    // return it twice. The id settles the order of runs that ended together.
    return this.#sql.all<StoredRun>`
      select * from scheduled_runs where finished_at >= ${since} and account_id = ${accountId}
      order by finished_at desc, id desc limit ${limit}`;
  }

  countUnseen(accountId: number): number {
    const row = this.#sql.get`
      select count(*) as count from scheduled_runs
      where finished_at is not null and seen_at is null and account_id = ${accountId}`;
    // A count gives a row even if nothing matches, so this is 0 and not undefined.
    return row?.count as number;
  }

  /** Ignores runs that aren't finished and those of other accounts. */
  markSeen(accountId: number, ids: readonly number[]): void {
    // The ids travel as one JSON text, which json_each turns into rows, so the statement is the
    // same for any number of them. Runs seen before keep their first time.
    this.#sql.run`
      update scheduled_runs set seen_at = ${new Date().toISOString()}
      where id in (select value from json_each(${JSON.stringify(ids)}))
        and finished_at is not null and seen_at is null and account_id = ${accountId}`;
  }

  /**
   * With run 1 completed, 2 failed, 3 skipped and 4 failed, two failures are consecutive: 2 and 4
   * come after the last success. Without any success the bound is 0 and all failures count. A job
   * without runs still gets a row, with zeros.
   */
  counts(jobId: number): RunCounts {
    return this.#sql.get<RunCounts>`
      select
        count(*) filter (where finished_at is not null and seen_at is null) as unseen_runs,
        count(*) filter (where status = 'failed' and id > coalesce((select max(id) from scheduled_runs
          where job_id = ${jobId} and status = 'completed'), 0)) as consecutive_failures
      from scheduled_runs where job_id = ${jobId}` as RunCounts;
  }
}
