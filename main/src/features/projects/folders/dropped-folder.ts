import type { DroppedFolderValidation } from '#shared/ipc/namespaces/project.ts';
import { componentLog } from '../../../core/diagnostics/component-log.ts';
import { logFolderRootAccess } from '../../../core/diagnostics/folder-access.ts';
import { type FsErrorSummary, summarizeFsError } from '../../../core/diagnostics/fs-error.ts';
import { normalizeFolderPath } from '../../../core/paths/normalize-folder-path.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { isShortcutFile, isWindowsSystemDir } from './folder-rules.ts';

type Refusal = Extract<DroppedFolderValidation, { valid: false }>;

const log = componentLog('folder-open', 'dropped-folder');

/** Checks whether a dropped path can be opened as a project. Never throws. */
export async function validateDroppedFolderPath(folderPath: string): Promise<DroppedFolderValidation> {
  const refuse = (
    reason: Refusal['reason'],
    phase: string,
    { fingerprint = phase, ...details }: { fingerprint?: string; error?: FsErrorSummary } = {},
  ): Refusal => {
    log.warn(
      'dropped_folder_validation_failed',
      { folderPath, reason, phase, ...details },
      { fingerprint: `folder_open.dropped_folder.${fingerprint}` },
    );
    return { valid: false, reason };
  };

  if (!folderPath || isShortcutFile(folderPath)) {
    return refuse('unsupportedOrPermission', 'precheck', { fingerprint: 'unsupported_or_permission' });
  }
  void logFolderRootAccess({ folderPath, source: 'folder_drop' });
  try {
    const { kind } = await userFiles.lstat(folderPath);
    if (kind === 'link') return refuse('unsupportedOrPermission', 'symbolic_link');
    if (kind !== 'folder') return refuse('notFolder', 'not_directory');
    if (isWindowsSystemDir(folderPath)) return refuse('unsupportedOrPermission', 'protected_system_folder');
    await userFiles.checkListable(folderPath);
  } catch (error) {
    return refuse('unsupportedOrPermission', 'fs_check', {
      fingerprint: 'fs_failed',
      error: summarizeFsError(error),
    });
  }
  log.info('dropped_folder_validation_finished', { folderPath });
  return { valid: true, folderPath: normalizeFolderPath(folderPath) };
}
