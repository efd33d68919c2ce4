import type { BackgroundWork } from '../../../core/async/background-work.ts';
import { pause } from '../../../core/async/pause.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import type { RendererBroadcaster } from '../pages/broadcaster.ts';
import type { FailureCause } from './failure-cause.ts';
import type { FailedJob, PostponedJob } from './job-result.ts';
import {
  type FileJob,
  isSyncable,
  type Lane,
  type ProjectJobs,
  type QueuedWork,
  type Work,
} from './project-jobs.ts';
import { type FileFailure, isOutdated, judgeSetback } from './retry-rules.ts';
import type { DocumentSyncJob } from './sync-job.ts';

const log = docSyncLog('document-sync', 'job-manager');

const lanes: readonly Lane[] = ['hash', 'upload'];
/** How many jobs may be under way at once; the threads and the limits behind them bound what really runs. */
const MAX_IN_FLIGHT: Record<Lane, number> = { hash: 1000, upload: 50 };
const TURN_MS = 8;
/** How often failed files are checked for those that are due. */
const FAILED_FILES_CHECK_MS = 10_000;

export interface PermanentFailure {
  projectId: number;
  /** Relative to the project folder. */
  path: string;
  size: number;
  errorKey: string;
  cause?: FailureCause;
}

export interface JobRunnerNeeds {
  projectId: number;
  job: Pick<DocumentSyncJob, 'hash' | 'upload'>;
  broadcaster: Pick<RendererBroadcaster, 'reportHash' | 'reportJobFailure' | 'clearJobFailure'>;
  background: BackgroundWork;
  /** Told whenever nothing is left to do, so possibly often. */
  onProjectIdle(): void;
  /** Told when the folder is no longer what the last scan has found. */
  onFolderChanged(): void;
  onPermanentFailure(failure: PermanentFailure): void;
}

/** Runs the queued jobs, and decides about retries. */
export class JobRunner {
  readonly #jobs: ProjectJobs;
  readonly #needs: JobRunnerNeeds;
  #nextTurn: NodeJS.Immediate | undefined;
  #failedFilesTimer: NodeJS.Timeout | undefined;
  /** As the latest upload has found it, or whoever knows it to be back. */
  isServiceAway = false;
  /** Files are read, and wait for their upload. */
  areUploadsHeld = false;

  constructor(jobs: ProjectJobs, needs: JobRunnerNeeds) {
    this.#jobs = jobs;
    this.#needs = needs;
  }

  /** Starts queued jobs up to the limits, in time slices so that the event loop stays responsive. */
  wake(): void {
    this.#nextTurn ??= setImmediate(() => {
      this.#nextTurn = undefined;
      const endsAt = performance.now() + TURN_MS;
      while (performance.now() < endsAt) {
        const started = lanes.filter((lane) => this.#startNext(lane));
        if (started.length === 0) {
          this.#logIdle();
          return;
        }
      }
      this.wake();
    });
  }

  checkIdle(): void {
    if (!this.#jobs.hasLocalWork) this.#needs.onProjectIdle();
  }

  #startNext(lane: Lane): boolean {
    if (lane === 'upload' && this.areUploadsHeld) return false;
    const next = this.#jobs.inFlight(lane) < MAX_IN_FLIGHT[lane] && this.#jobs.takeNext(lane);
    if (!next) return false;
    this.#needs.background.start(lane === 'hash' ? this.#hash(next) : this.#upload(next));
    return true;
  }

  async #hash({ file, work: { entry, forceHash } }: QueuedWork): Promise<void> {
    const controller = new AbortController();
    const { signal } = controller;
    const work: Work = { stage: 'hashing', entry, forceHash, controller };
    this.#jobs.assign(file, work);
    const result = await this.#needs.job.hash(entry, { forceHash, signal });
    if (file.work !== work || result.tag === 'Cancelled') return;
    if (result.tag === 'Hashed') {
      this.#needs.broadcaster.reportHash(entry.path, result.hash);
      this.#jobs.queueForUpload(file, entry, result.hash);
      this.wake();
    } else this.#handleSetback(file, result);
  }

  async #upload({ file, work: { entry, hash = '' } }: QueuedWork): Promise<void> {
    const controller = new AbortController();
    const { signal } = controller;
    let work: Work = { stage: 'requesting_ticket', entry, hash, controller };
    this.#jobs.assign(file, work);
    const result = await this.#needs.job.upload(entry, hash, {
      signal,
      onStage: (stage) => {
        if (file.work !== work || work.stage === stage) return;
        work = { ...work, stage };
        this.#jobs.assign(file, work);
      },
    });
    if (result.tag !== 'Cancelled') this.isServiceAway = result.tag === 'Failed' && result.isTransient;
    if (file.work !== work || result.tag === 'Cancelled') return;
    if (result.tag === 'Uploaded' || result.tag === 'Skipped') {
      if (file.outcome === 'failed') this.#needs.broadcaster.clearJobFailure(entry.path);
      this.#jobs.complete(file);
      this.wake();
      this.checkIdle();
    } else this.#handleSetback(file, result);
  }

  #handleSetback(file: FileJob, result: FailedJob | PostponedJob): void {
    if (isOutdated(file.setbacks, result)) this.#needs.onFolderChanged();
    file.isHashWrong = result.tag === 'Failed' && result.isHashWrong;
    const { setbacks, retryAfterMs, failure } = judgeSetback(file.setbacks, result);
    if (failure) this.#reportFailure(file, failure);
    if (failure || file.outcome === 'failed') {
      this.#jobs.fail(file, setbacks, performance.now() + retryAfterMs);
      this.#watchFailedFiles();
    } else {
      file.setbacks = setbacks;
      this.#needs.background.start(this.#retryLater(file, retryAfterMs));
    }
    this.wake();
    this.checkIdle();
  }

  #reportFailure(file: FileJob, { errorKey, errorParams, cause, reason }: FileFailure): void {
    const { projectId, broadcaster, onPermanentFailure } = this.#needs;
    const { path, size } = file.entry;
    broadcaster.reportJobFailure(path, { errorKey, errorParams });
    if (file.outcome === 'failed') return;
    onPermanentFailure({ projectId, path, size, errorKey, cause });
    if (reason) {
      log.warn('job_file_changed_exhausted', { projectId, path, reason, ...errorParams });
    }
  }

  /** Checks all failed files with one timer, since a full storage may fail whole folders. */
  #watchFailedFiles(): void {
    this.#failedFilesTimer ??= setTimeout(() => {
      this.#failedFilesTimer = undefined;
      const now = performance.now();
      const failed = [...this.#jobs.files.values()].filter(({ outcome }) => outcome === 'failed');
      for (const file of failed) {
        const isDue = !file.work && isSyncable(file.entry) && (file.retryAt ?? 0) <= now;
        if (isDue) this.#jobs.queueForHash(file);
      }
      if (failed.length > 0) this.#watchFailedFiles();
      this.wake();
    }, FAILED_FILES_CHECK_MS).unref();
  }

  #logIdle(): void {
    const payload = { projectId: this.#needs.projectId, metrics: this.#jobs.metrics() };
    log.info('job_queue_idle', payload);
  }

  async #retryLater(file: FileJob, delayMs: number): Promise<void> {
    const controller = new AbortController();
    const work: Work = { stage: 'retrying', entry: file.entry, controller };
    this.#jobs.assign(file, work);
    log.info('job_retry_scheduled', { projectId: this.#needs.projectId, path: file.entry.path, delayMs });
    await pause(delayMs, controller.signal).catch(() => {});
    if (file.work !== work) return;
    if (isSyncable(file.entry)) this.#jobs.queueForHash(file);
    else this.#jobs.assign(file, undefined);
    this.wake();
    this.checkIdle();
  }
}
