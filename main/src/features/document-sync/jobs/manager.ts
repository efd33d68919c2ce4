import { TimeSlices } from '#shared/async/time-slices.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isSameFile } from '../../../core/user-files/is-same-file.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { roundTo } from '../log/values.ts';
import type { RendererBroadcaster } from '../pages/broadcaster.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import { type FileJob, isSyncable, ProjectJobs, type Work } from './project-jobs.ts';
import { afterScan, NO_SETBACKS, neverRests } from './retry-rules.ts';
import { JobRunner, type JobRunnerNeeds } from './runner.ts';
import type { DocumentSyncJob } from './sync-job.ts';

const log = docSyncLog('document-sync', 'job-manager');

export interface JobManagerNeeds extends JobRunnerNeeds {
  job: Pick<DocumentSyncJob, 'hash' | 'upload' | 'endPause'>;
  broadcaster: Pick<
    RendererBroadcaster,
    'reportHash' | 'reportJobProgress' | 'reportJobFailure' | 'clearJobFailure'
  >;
}

interface QueueOptions {
  /** Ahead of all others. */
  isFirst?: boolean;
  forceHash?: boolean;
  /** Also files that have failed for good. */
  resetFailure?: boolean;
}

/** Knows the files of a project's latest scan, and takes to the service what it is asked to. */
export class DocumentSyncJobManager {
  readonly #projectId: number;
  readonly #broadcaster: JobManagerNeeds['broadcaster'];
  readonly #endPause: DocumentSyncJob['endPause'];
  readonly #jobs: ProjectJobs;
  readonly #runner: JobRunner;

  constructor(needs: JobManagerNeeds) {
    this.#projectId = needs.projectId;
    this.#broadcaster = needs.broadcaster;
    this.#endPause = (path) => needs.job.endPause(path);
    this.#jobs = new ProjectJobs((path, stage) => needs.broadcaster.reportJobProgress(path, stage));
    this.#runner = new JobRunner(this.#jobs, needs);
  }

  /**
   * Whether quitting would interrupt a job. While the service is unreachable or uploads are held, no job makes progress anyway.
   */
  get hasLocalWork(): boolean {
    return this.#jobs.hasLocalWork && !this.#runner.isServiceAway && !this.#runner.areUploadsHeld;
  }

  holdUploads(areHeld: boolean): void {
    this.#runner.areUploadsHeld = areHeld;
    this.#runner.wake();
  }

  /** Replaces the known files by those of a new scan. Jobs of files that are gone are cancelled. */
  async replaceEntries(entries: readonly FolderScanEntry[]): Promise<void> {
    const slices = new TimeSlices();
    const previous = this.#jobs.files;
    const files = new Map<string, FileJob>();
    for (const entry of entries) {
      if (slices.isOver) await slices.next();
      const file = previous.get(entry.path) ?? { entry, setbacks: NO_SETBACKS };
      if (!isSameFile(file.entry, entry)) this.#takeNewContent(file);
      file.entry = entry;
      files.set(entry.path, file);
    }
    this.#jobs.files = files;
    let pruned = 0;
    for (const [path, file] of previous) {
      if (slices.isOver) await slices.next();
      if (files.has(path) && !file.entry.error) continue;
      if (this.#jobs.cancel(file)) pruned++;
      this.#reset(file);
    }
    this.#log('job_entries_reconciled', { entries: entries.length, pruned });
    if (pruned > 0) this.#runner.checkIdle();
  }

  removeEntries(paths: Iterable<string>): void {
    const { files } = this.#jobs;
    for (const path of paths) {
      const file = files.get(path);
      if (!file) continue;
      this.#jobs.cancel(file);
      this.#reset(file);
      files.delete(path);
    }
  }

  async enqueueEntries(
    entries: readonly FolderScanEntry[],
    { forceHash = false }: { forceHash?: boolean } = {},
  ): Promise<void> {
    await this.#queue(entries, { forceHash });
  }

  /** Hashes a file again, before all others and even if it has failed. */
  async forceFile(path: string): Promise<void> {
    const file = this.#jobs.files.get(path);
    if (!file) {
      const code = ['JobManager', 'EntryNotFound'];
      throw new AppError({ code, message: `File not found in scan entries: ${path}` });
    }
    await this.#queue([file.entry], { isFirst: true, forceHash: true, resetFailure: true });
  }

  /** Queues the files that have failed, and those that wait for the service, at once. */
  async retryFailed(): Promise<void> {
    await this.#retry((file) => file.outcome === 'failed' || isWaitingForService(file));
  }

  /** To be called when the service answers again. */
  async retryWaiting(): Promise<void> {
    this.#runner.isServiceAway = false;
    await this.#retry(isWaitingForService);
  }

  /** Ends all work and forgets the files. */
  shutdown(): void {
    const files = [...this.#jobs.files.values()];
    this.#jobs.files = new Map();
    for (const file of files) this.#jobs.cancel(file);
  }

  async #retry(isDue: (file: FileJob) => boolean): Promise<void> {
    const due = [...this.#jobs.files.values()].filter(isDue);
    await this.#queue(
      due.map(({ entry }) => entry),
      { resetFailure: true },
    );
  }

  async #queue(entries: readonly FolderScanEntry[], options: QueueOptions): Promise<void> {
    if (entries.length === 0) return;
    const { isFirst = false, forceHash = false, resetFailure = false } = options;
    const startedAt = performance.now();
    const counts = { enqueued: 0, reused: 0, skippedFailed: 0, cancelled: 0 };
    const slices = new TimeSlices();
    for (const { path } of entries) {
      if (slices.isOver) await slices.next();
      const file = this.#jobs.files.get(path);
      if (!file || !isSyncable(file.entry)) continue;
      if (resetFailure && file.outcome === 'failed') this.#jobs.reset(file);
      if (forceHash) this.#endPause(path);
      const isFailed = file.outcome === 'failed' && (file.retryAt ?? 0) > performance.now();
      if (isFailed) counts.skippedFailed++;
      else if (file.work && coversRequest(file.work, file.entry, forceHash)) {
        counts.reused++;
        this.#tellAgain(path, file.work);
      } else {
        if (this.#jobs.cancel(file)) counts.cancelled++;
        if (resetFailure) this.#jobs.reset(file);
        this.#jobs.queueForHash(file, { forceHash: forceHash || file.isHashWrong, isFirst });
        counts.enqueued++;
      }
    }
    this.#log('job_queue_state_changed', {
      queueOrder: 'size-bucket-round-robin',
      requested: entries.length,
      forceFirst: isFirst,
      forceHash,
      resetFailure,
      ...counts,
    });
    this.#runner.wake();
    const totalMs = roundTo(performance.now() - startedAt);
    this.#log('job_queue_registration_finished', { requested: entries.length, totalMs });
  }

  /** Earlier failures concern the former content, unless it is the changes themselves that keep the file away. */
  #takeNewContent(file: FileJob): void {
    const setbacks = afterScan(file.setbacks);
    if (file.outcome === 'failed' && neverRests(setbacks)) file.retryAt = 0;
    else this.#reset(file);
    file.setbacks = setbacks;
  }

  #reset(file: FileJob): void {
    if (file.outcome === 'failed') this.#broadcaster.clearJobFailure(file.entry.path);
    this.#jobs.reset(file);
  }

  /** A window that was opened meanwhile has heard nothing of the file yet. */
  #tellAgain(path: string, { stage, hash }: Work): void {
    this.#broadcaster.reportJobProgress(path, stage);
    if (hash) this.#broadcaster.reportHash(path, hash);
  }

  #log(event: string, details: object): void {
    const payload = { projectId: this.#projectId, ...details, metrics: this.#jobs.metrics() };
    log.info(event, payload);
  }
}

function isWaitingForService({ work, setbacks }: FileJob): boolean {
  return work?.stage === 'retrying' && setbacks.outages > 0;
}

/** Whether the running or queued work already covers a new request. */
function coversRequest(work: Work, entry: FolderScanEntry, forceHash: boolean): boolean {
  if (work.stage === 'retrying' || !isSameFile(work.entry, entry)) return false;
  return !forceHash || !!work.forceHash;
}
