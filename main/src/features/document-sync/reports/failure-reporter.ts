import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import { toOrderedCounts } from '../../../core/diagnostics/counts.ts';
import { causeKey, type FailureCause } from '../jobs/failure-cause.ts';
import type { PermanentFailure } from '../jobs/runner.ts';
import { extensionOf, sizeBucket } from '../log/values.ts';

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

const FAILURE_REPORT_POLICY = {
  /** Failures within this time are sent as one report. */
  flushDelayMs: 2 * MINUTE,
  /** The same kind of failure is told again after this time at the earliest. */
  cooldownMs: DAY,
  maxReportsPerSession: 20,
  sentRetentionMs: 7 * DAY,
  maxSentKeys: 200,
};

export interface FailureReport {
  errorKey: string;
  causeKey: string;
  cause?: FailureCause;
  fileCount: number;
  /** Failures of this kind that were kept back since the last report. */
  suppressedCount: number;
  projectCount: number;
  extensions: Record<string, number>;
  sizeBuckets: Record<string, number>;
  firstAt: number;
  lastAt: number;
}

interface FailureGroup extends Pick<FailureReport, 'errorKey' | 'causeKey' | 'cause'> {
  failures: { projectId: number; extension: string; sizeBucket: string; at: number }[];
}

/** When each kind of failure was last told. */
export type SentAt = Map<string, number>;

export interface FailureReporterOptions {
  capture(report: FailureReport): void;
  loadSentAt(): SentAt;
  saveSentAt(sentAt: SentAt): void;
  isOnline(): boolean;
}

/**
 * Reports why files could not be synchronised, grouped by kind of failure over all projects. Strict limits keep a
 * broken folder from flooding the error reports.
 */
export class PermanentFailureReporter {
  readonly #options: FailureReporterOptions;
  readonly #groups = new Map<string, FailureGroup>();
  readonly #suppressedCounts = new Map<string, number>();
  #sentAt: SentAt | undefined;
  #sentReports = 0;
  #timer: NodeJS.Timeout | undefined;

  constructor(options: FailureReporterOptions) {
    this.#options = options;
  }

  record({ projectId, path, size, errorKey, cause }: PermanentFailure): void {
    if (!this.#options.isOnline()) return;
    const kind = cause ? causeKey(cause) : 'Unknown';
    const key = `${errorKey}|${kind}`;
    if (this.#isTold(key)) {
      this.#suppress(key, 1);
      return;
    }
    const group = this.#groups.get(key) ?? { errorKey, causeKey: kind, cause, failures: [] };
    group.failures.push({
      projectId,
      extension: extensionOf(path) || '(none)',
      sizeBucket: sizeBucket(size),
      at: Date.now(),
    });
    this.#groups.set(key, group);
    this.#timer ??= setTimeout(() => this.flush(), FAILURE_REPORT_POLICY.flushDelayMs).unref();
  }

  flush(): void {
    const groups = [...this.#groups];
    this.dispose();
    if (groups.length === 0 || !this.#options.isOnline()) return;
    const sentBefore = this.#sentReports;
    for (const [key, group] of groups) {
      if (this.#sentReports === FAILURE_REPORT_POLICY.maxReportsPerSession) break;
      if (this.#isTold(key)) this.#suppress(key, group.failures.length);
      else this.#send(key, group);
    }
    if (this.#sentReports > sentBefore) this.#keepSentAt();
  }

  /** Drops failures that were not reported yet. */
  dispose(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#groups.clear();
  }

  #send(key: string, { failures, ...kind }: FailureGroup): void {
    this.#sentReports++;
    this.#loadSentAt().set(key, Date.now());
    try {
      this.#options.capture({
        ...kind,
        fileCount: failures.length,
        suppressedCount: this.#suppressedCounts.get(key) ?? 0,
        projectCount: new Set(failures.map(({ projectId }) => projectId)).size,
        extensions: toOrderedCounts(failures.map(({ extension }) => extension)),
        sizeBuckets: toOrderedCounts(failures.map((failure) => failure.sizeBucket)),
        firstAt: failures[0]?.at ?? 0,
        lastAt: failures.at(-1)?.at ?? 0,
      });
      this.#suppressedCounts.delete(key);
    } catch (error) {
      errorConsoleLogger.error(error);
    }
  }

  #isTold(key: string): boolean {
    const sentAt = this.#loadSentAt().get(key);
    return sentAt !== undefined && Date.now() - sentAt < FAILURE_REPORT_POLICY.cooldownMs;
  }

  #suppress(key: string, count: number): void {
    this.#suppressedCounts.set(key, (this.#suppressedCounts.get(key) ?? 0) + count);
  }

  #loadSentAt(): SentAt {
    this.#sentAt ??= this.#options.loadSentAt();
    return this.#sentAt;
  }

  #keepSentAt(): void {
    const { sentRetentionMs, maxSentKeys } = FAILURE_REPORT_POLICY;
    const recent = [...this.#loadSentAt()].filter(([, sentAt]) => Date.now() - sentAt < sentRetentionMs);
    this.#sentAt = new Map(recent.sort(([, a], [, b]) => b - a).slice(0, maxSentKeys));
    this.#options.saveSentAt(this.#sentAt);
  }
}
