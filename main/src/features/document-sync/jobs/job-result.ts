import type { FailureCause } from './failure-cause.ts';

export interface FailedJob {
  tag: 'Failed';
  path: string;
  /** A key of the file-status texts. */
  errorKey: string;
  errorParams?: Record<string, string | number>;
  cause?: FailureCause;
  /** The service or the way to it was in trouble, not the file. */
  isTransient: boolean;
  /** The file is no longer where the last scan has seen it. */
  isGone?: boolean;
  /** Another program holds the file, or its drive or cloud does not deliver it at the moment. */
  isBusy?: boolean;
  /** The content is not that of the known hash, though the file looks unchanged. */
  isHashWrong?: boolean;
}

/**
 * The file has changed meanwhile, or the same content is being registered elsewhere: it is tried again
 * later.
 */
export interface PostponedJob {
  tag: 'FileChanged';
  path: string;
  reason: 'changed' | 'exclusive';
  retryDelayMs?: number;
}

/** The result of a cancelled job is ignored. */
export interface CancelledJob {
  tag: 'Cancelled';
}

export type HashResult =
  { tag: 'Hashed'; path: string; hash: string } | PostponedJob | FailedJob | CancelledJob;

export type UploadJobResult =
  | { tag: 'Uploaded'; path: string }
  | { tag: 'Skipped'; path: string }
  | PostponedJob
  | FailedJob
  | CancelledJob;
