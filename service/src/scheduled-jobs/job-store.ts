/*
 * Stores scheduled jobs and finds the one that is due first. The plan of a job lies in its status
 * and its next run, which plan() and pause() write together: active with a date, paused or
 * completed without one. That is why next() needs to look at the date alone.
 */
import type { ScheduledJob } from '#shared/service-api/scheduled-jobs.ts';
import type { Database } from '../storage/database.ts';
import type { Schedule } from './schedule.ts';

export interface NewJob extends Schedule {
  account_id: number;
  project_id: number;
  title: string;
  prompt: string;
  created_via: ScheduledJob['created_via'];
  /**
   * Null for a job made through the API.
   */
  source_conversation_id: number | null;
}

export interface StoredJob extends NewJob {
  id: number;
  status: ScheduledJob['status'];
  /**
   * UTC as toISOString writes it; null while the job is paused or completed.
   */
  next_run_at: string | null;
  created_at: string;
}

export class JobStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  /**
   * The caller works out the next run. The status isn't named here, so the table's default
   * applies.
   */
  add(job: NewJob, nextRun: Date): number {
    const row = this.#sql.get`
      insert into scheduled_jobs (account_id, project_id, title, prompt, cron, run_at, timezone, next_run_at,
        created_at, created_via, source_conversation_id)
      values (${job.account_id}, ${job.project_id}, ${job.title}, ${job.prompt}, ${job.cron}, ${job.run_at},
        ${job.timezone}, ${nextRun.toISOString()}, ${new Date().toISOString()}, ${job.created_via},
        ${job.source_conversation_id})
      returning id`;
    return row?.id as number;
  }

  ofAccount(accountId: number): StoredJob[] {
    return this.#sql.all<StoredJob>`
      select * from scheduled_jobs where account_id = ${accountId} order by id desc`;
  }

  /** Those whose results follow in the conversation. */
  ofConversation(conversationId: number): StoredJob[] {
    return this.#sql.all<StoredJob>`
      select * from scheduled_jobs where source_conversation_id = ${conversationId}`;
  }

  byId(id: number): StoredJob | undefined {
    return this.#sql.get<StoredJob>`select * from scheduled_jobs where id = ${id}`;
  }

  /** Those that will run again, unless the user deletes them. */
  countUnfinished(accountId: number): number {
    // Paused jobs count as well.
    return this.ofAccount(accountId).filter(({ status }) => status !== 'completed').length;
  }

  /**
   * Leaves status and next run as they are, so whoever changes the schedule has to call plan()
   * too.
   */
  change(
    id: number,
    { title, prompt, cron, run_at }: Pick<StoredJob, 'title' | 'prompt' | 'cron' | 'run_at'>,
  ) {
    this.#sql.run`
      update scheduled_jobs set title = ${title}, prompt = ${prompt}, cron = ${cron}, run_at = ${run_at}
      where id = ${id}`;
  }

  /** Without a next run the job is finished. */
  plan(id: number, nextRun: Date | undefined): void {
    this.#sql.run`
      update scheduled_jobs set status = ${nextRun ? 'active' : 'completed'},
        next_run_at = ${nextRun?.toISOString() ?? null}
      where id = ${id}`;
  }

  pause(id: number): void {
    // Without the condition on the status, a completed job would become paused and could then be
    // resumed.
    this.#sql.run`
      update scheduled_jobs set status = 'paused', next_run_at = null where id = ${id} and status = 'active'`;
  }

  delete(id: number): void {
    this.#sql.run`delete from scheduled_jobs where id = ${id}`;
  }

  /** The job that runs next. */
  next(): StoredJob | undefined {
    // ISO times in UTC sort as text in the order of the moments, so the first row is the earliest.
    // It may already lie in the past.
    return this.#sql.get`
      select * from scheduled_jobs where next_run_at is not null order by next_run_at limit 1` as
      | StoredJob
      | undefined;
  }
}
