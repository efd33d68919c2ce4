import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import type { NewFolderProjectResult } from '#shared/ipc/namespaces/project.ts';
import { normalizeFolderPath } from '../../../core/paths/normalize-folder-path.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { isFolderName } from './folder-rules.ts';

/** Answers the trimmed name. */
function validateNewFolderName(folderName: string): string {
  const name = folderName.trim();
  if (name === '') {
    throw new AppError({
      code: ['Project', 'NewFolderNameRequired'],
      message: 'The folder has no name',
    });
  }
  if (!isFolderName(name)) {
    throw new AppError({
      code: ['Project', 'NewFolderNameInvalid'],
      message: 'No folder can have this name',
      folderName,
    });
  }
  return name;
}

/** Creates a folder in an existing parent folder. */
export async function createNewFolderProject(
  parentPath: string,
  folderName: string,
): Promise<NewFolderProjectResult> {
  if (!parentPath) {
    throw new AppError({
      code: ['Project', 'NewFolderParentMissing'],
      message: 'The folder has no place',
    });
  }
  const folderPath = path.join(parentPath, validateNewFolderName(folderName));
  try {
    await userFiles.checkListable(parentPath);
    await mkdir(folderPath);
  } catch (cause) {
    const exists = (cause as NodeJS.ErrnoException).code === 'EEXIST';
    throw new AppError({
      code: ['Project', exists ? 'NewFolderAlreadyExists' : 'NewFolderCreateFailed'],
      message: exists ? 'The folder is there already' : 'The folder could not be created',
      folderPath,
      cause,
    });
  }
  return { folderPath: normalizeFolderPath(folderPath) };
}
