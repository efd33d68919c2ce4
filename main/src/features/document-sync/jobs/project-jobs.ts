import type { JobStage } from '#shared/ipc/namespaces/doc-sync.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import { JobQueue } from './queue.ts';
import { NO_SETBACKS, type Setbacks } from './retry-rules.ts';

/** A step of a file's job. Outdated results are recognised by comparing these objects by identity. */
export interface Work {
  readonly stage: JobStage;
  /** The file as it was when this was asked for. */
  readonly entry: FolderScanEntry;
  /** The file is to be read even if its hash is known. */
  readonly forceHash?: boolean;
  /** Known once the file has been hashed. */
  readonly hash?: string;
  /** Cancels the running job. */
  readonly controller?: AbortController;
}

type Outcome = 'completed' | 'failed';

/** A file of the latest scan. */
export interface FileJob {
  entry: FolderScanEntry;
  work?: Work;
  /** A failed file stays one while it is tried again, since most of these attempts fail as well. */
  outcome?: Outcome;
  setbacks: Readonly<Setbacks>;
  /** When a failed file is due again. */
  retryAt?: number;
  /** The known hash was refused as that of another content. */
  isHashWrong?: boolean;
}

export type Lane = 'hash' | 'upload';

export interface QueuedWork {
  file: FileJob;
  work: Work;
}

/**
 * Called for every step, except for files that are shown as failed. No stage means that the job has ended.
 */
type ReportStage = (path: string, stage: JobStage | undefined) => void;

/** The files of a project with the state of their jobs, and the job queues. */
export class ProjectJobs {
  readonly #reportStage: ReportStage;
  readonly #stageCounts: Record<JobStage, number> = {
    pending: 0,
    hashing: 0,
    upload_queued: 0,
    requesting_ticket: 0,
    uploading: 0,
    retrying: 0,
  };
  readonly #outcomeCounts: Record<Outcome, number> = { completed: 0, failed: 0 };
  readonly #queues: Record<Lane, JobQueue<QueuedWork>> = { hash: new JobQueue(), upload: new JobQueue() };
  files = new Map<string, FileJob>();

  constructor(reportStage: ReportStage) {
    this.#reportStage = reportStage;
  }

  get hasLocalWork(): boolean {
    return Object.values(this.#stageCounts).some((count) => count > 0);
  }

  waiting(lane: Lane): number {
    return lane === 'hash' ? this.#stageCounts.pending : this.#stageCounts.upload_queued;
  }

  inFlight(lane: Lane): number {
    const { hashing, requesting_ticket, uploading } = this.#stageCounts;
    return lane === 'hash' ? hashing : requesting_ticket + uploading;
  }

  /** Sets the current step of a file, or none when its job has ended. */
  assign(file: FileJob, work: Work | undefined): void {
    if (file.work) this.#stageCounts[file.work.stage]--;
    if (work) this.#stageCounts[work.stage]++;
    if ((work || file.work) && file.outcome !== 'failed') this.#reportStage(file.entry.path, work?.stage);
    file.work = work;
  }

  complete(file: FileJob): void {
    this.assign(file, undefined);
    this.reset(file);
    this.#setOutcome(file, 'completed');
  }

  fail(file: FileJob, setbacks: Setbacks, retryAt: number): void {
    this.assign(file, undefined);
    this.#setOutcome(file, 'failed');
    file.setbacks = setbacks;
    file.retryAt = retryAt;
  }

  /** Forgets how its former work has ended. */
  reset(file: FileJob): void {
    this.#setOutcome(file, undefined);
    file.setbacks = NO_SETBACKS;
  }

  queueForHash(file: FileJob, { forceHash = !!file.isHashWrong, isFirst = false } = {}): void {
    if (file.outcome === 'completed') this.reset(file);
    this.#queue('hash', file, { stage: 'pending', entry: file.entry, forceHash }, isFirst);
  }

  /** The entry is the one that was hashed: the file may have been found changed since. */
  queueForUpload(file: FileJob, entry: FolderScanEntry, hash: string): void {
    this.#queue('upload', file, { stage: 'upload_queued', entry, hash });
  }

  takeNext(lane: Lane): QueuedWork | undefined {
    while (true) {
      const next = this.#queues[lane].pop();
      if (!next || next.file.work === next.work) return next;
    }
  }

  /** Answers whether there was anything to end. */
  cancel(file: FileJob): boolean {
    const { work } = file;
    this.assign(file, undefined);
    work?.controller?.abort();
    return work !== undefined;
  }

  metrics() {
    const hashInFlight = this.inFlight('hash');
    const uploadInFlight = this.inFlight('upload');
    return {
      hashPending: this.waiting('hash'),
      uploadPending: this.waiting('upload'),
      inFlight: hashInFlight + uploadInFlight,
      hashInFlight,
      uploadInFlight,
      retrying: this.#stageCounts.retrying,
      ...this.#outcomeCounts,
    };
  }

  #setOutcome(file: FileJob, outcome: Outcome | undefined): void {
    if (file.outcome) this.#outcomeCounts[file.outcome]--;
    if (outcome) this.#outcomeCounts[outcome]++;
    file.outcome = outcome;
  }

  #queue(lane: Lane, file: FileJob, work: Work, isFirst = false): void {
    const queue = this.#queues[lane];
    // Only cancelled items can be left in it.
    if (this.waiting(lane) === 0) queue.clear();
    this.assign(file, work);
    queue.push({ file, work }, work.entry.size, isFirst);
  }
}

/** Unreadable files, and those known only from an earlier scan, are not synchronised. */
export function isSyncable({ error, deferred }: FolderScanEntry): boolean {
  return !error && !deferred;
}
