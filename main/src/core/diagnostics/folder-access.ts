import { posix, win32 } from 'node:path';
import { componentLog } from './component-log.ts';
import { checkPathReadable } from './path-readable.ts';

export interface FolderAccessQuestion {
  folderPath: string;
  /** Who asks. */
  source: 'folder_select_dialog' | 'folder_drop' | 'doc_sync_start' | 'project_mapped';
  projectId?: string | number | null;
}

const DRIVE_PATH = /^[A-Za-z]:[\\/]/;

/** Records whether a folder and the root of its volume can be read, so that a failure to open it can be explained. */
export async function logFolderRootAccess(question: FolderAccessQuestion): Promise<void> {
  const report = await inspectFolderAccess(question);
  const log = componentLog('folder-open', 'folder-access');
  const fingerprint = `folder_open.root_access.${report.folderStatus}`;
  if (report.folderReadable) log.info('folder_root_access_checked', report);
  else log.warn('folder_root_access_checked', report, { fingerprint });
}

/** Records that reading a folder chosen in the dialog failed, with the error's code. */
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

/** Paths with a drive letter or a network share follow the rules of Windows wherever they turn up. */
function locate(folderPath: string, platform: NodeJS.Platform) {
  const hasDrive = DRIVE_PATH.test(folderPath);
  const isShare = folderPath.startsWith('\\\\');
  const rules = platform === 'win32' || hasDrive || isShare ? win32 : posix;
  const kindByRules = rules.isAbsolute(folderPath) ? 'absolute' : 'relative';
  return {
    pathKind: hasDrive ? 'drive_letter' : isShare ? 'unc' : kindByRules,
    driveLetter: hasDrive ? folderPath.charAt(0).toUpperCase() : null,
    rootPath: rules.parse(folderPath).root || null,
  };
}
