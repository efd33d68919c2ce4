/*
 * Examines a folder and the root of its volume and logs the findings for diagnosis. The path is
 * first parsed into its kind and root, then both places are tested for reading, and the two
 * results are merged into one flat report. Failures become statuses in that report instead of
 * exceptions, and the folder's status decides the level and grouping of the log record.
 */
import { posix, win32 } from 'node:path';
import { userFiles } from '../user-files/user-files.ts';
import { componentLog } from './component-log.ts';
import { type FsErrorSummary, summarizeFsError } from './fs-error.ts';

export interface FolderAccessQuestion {
  folderPath: string;
  /** Which operation triggered the check. */
  source: 'folder_select_dialog' | 'folder_drop' | 'doc_sync_start' | 'project_mapped';
  projectId?: string | number | null;
}

/**
 * Needs a separator after the colon, so "C:" and "C:docs" don't count as drive paths here.
 */
const DRIVE_PATH = /^[A-Za-z]:[\\/]/;

/**
 * Logs whether the folder and the root of its volume are readable, which helps explain why a folder can't be
 * opened.
 */
export async function logFolderRootAccess(question: FolderAccessQuestion): Promise<void> {
  const report = await inspectFolderAccess(question);
  const log = componentLog('folder-open', 'folder-access');
  const fingerprint = `folder_open.root_access.${report.folderStatus}`;
  // Only the folder decides the level: an unreadable root above a readable folder is still logged
  // as info.
  if (report.folderReadable) log.info('folder_root_access_checked', report);
  else log.warn('folder_root_access_checked', report, { fingerprint });
}

/** Logs that the folder chosen in the dialog can't be read. */
export function logFolderAccessFailed(folderPath: string, code?: string): void {
  const fingerprint = `folder_open.access_failed.${code ?? 'unknown'}`;
  componentLog('folder-open', 'folder-select-dialog').warn(
    'folder_access_failed',
    { folderPath, code: code ?? null },
    { fingerprint },
  );
}

export async function inspectFolderAccess(
  { folderPath, source, projectId = null }: FolderAccessQuestion,
  platform: NodeJS.Platform = process.platform,
) {
  const place = locate(folderPath, platform);
  // Neither check rejects on a failed read, so a failing root doesn't hide the result for the
  // folder.
  const [root, folder] = await Promise.all([
    checkPathReadable(place.rootPath),
    checkPathReadable(folderPath),
  ]);
  return {
    source,
    projectId,
    platform,
    folderPath,
    ...place,
    rootStatus: root.status,
    rootReadable: root.readable,
    rootError: root.error,
    folderStatus: folder.status,
    folderReadable: folder.readable,
    folderError: folder.error,
  };
}

/** Paths with a drive letter and UNC paths are parsed by Windows rules on every platform. */
function locate(folderPath: string, platform: NodeJS.Platform) {
  const hasDrive = DRIVE_PATH.test(folderPath);
  const isShare = folderPath.startsWith('\\\\');
  const rules = platform === 'win32' || hasDrive || isShare ? win32 : posix;
  const kindByRules = rules.isAbsolute(folderPath) ? 'absolute' : 'relative';
  // For "\\files\team\a" the root is "\\files\team\". A relative path has an empty root, which
  // becomes `null` and is later reported as "missing_path".
  return {
    pathKind: hasDrive ? 'drive_letter' : isShare ? 'unc' : kindByRules,
    driveLetter: hasDrive ? folderPath.charAt(0).toUpperCase() : null,
    rootPath: rules.parse(folderPath).root || null,
  };
}

interface PathReadability {
  status: 'missing_path' | 'readable' | 'not_found' | 'permission_denied' | 'error';
  readable: boolean;
  error: FsErrorSummary | null;
}

async function checkPathReadable(path: string | null): Promise<PathReadability> {
  // Covers the empty path as well as `null`, without touching the file system.
  if (!path) return { status: 'missing_path', readable: false, error: null };
  try {
    await userFiles.checkReadable(path);
    return { status: 'readable', readable: true, error: null };
  } catch (error) {
    const summary = summarizeFsError(error);
    return { status: statusOf(summary.code), readable: false, error: summary };
  }
}

/**
 * Errors without a text code, and codes not listed here, end up as "error".
 */
function statusOf(code: string | undefined): PathReadability['status'] {
  if (code === 'ENOENT') return 'not_found';
  return code === 'EACCES' || code === 'EPERM' ? 'permission_denied' : 'error';
}
