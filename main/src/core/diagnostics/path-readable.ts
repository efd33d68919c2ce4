/*
 * Tests whether a path can be read and reports the outcome as a status, mapping system error codes
 * to a few cases that callers can tell apart.
 */
import { userFiles } from '../user-files/user-files.ts';
import { type FsErrorSummary, summarizeFsError } from './fs-error.ts';

export interface PathReadability {
  status: 'missing_path' | 'readable' | 'not_found' | 'permission_denied' | 'error';
  readable: boolean;
  error: FsErrorSummary | null;
}

/**
 * A failed read resolves with `readable: false` and the error's summary, so callers look at the
 * status instead of catching.
 */
export async function checkPathReadable(path: string | null): Promise<PathReadability> {
  if (!path) return { status: 'missing_path', readable: false, error: null };
  try {
    await userFiles.checkReadable(path);
    return { status: 'readable', readable: true, error: null };
  } catch (error) {
    const summary = summarizeFsError(error);
    return { status: statusOf(summary.code), readable: false, error: summary };
  }
}

function statusOf(code: string | undefined): PathReadability['status'] {
  if (code === 'ENOENT') return 'not_found';
  return code === 'EACCES' || code === 'EPERM' ? 'permission_denied' : 'error';
}
