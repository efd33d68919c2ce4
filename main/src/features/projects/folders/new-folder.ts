import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import type { NewFolderProjectResult } from '#shared/ipc/namespaces/project.ts';
import type { Translate } from '../../../core/i18n/i18n-service.ts';
import { assertReadable } from './assert-readable.ts';
import { isFolderName } from './folder-rules.ts';

/** Answers with the name as the folder will have it. The messages of its errors are for the user. */
export function validateNewFolderName(folderName: string, translate: Translate): string {
  const name = folderName.trim();
  if (name === '') {
    throw new AppError({
      code: ['Project', 'NewFolderNameRequired'],
      message: translate('content:mainContent.folderNameRequired'),
    });
  }
  if (!isFolderName(name)) {
    throw new AppError({
      code: ['Project', 'NewFolderNameInvalid'],
      message: translate('content:mainContent.folderNameInvalid'),
      folderName,
    });
  }
  return name;
}

/** Creates one folder in a parent that is there; the messages of its errors are for the user. */
export async function createNewFolderProject(
  parentPath: string,
  folderName: string,
  translate: Translate,
): Promise<NewFolderProjectResult> {
  if (!parentPath) {
    throw new AppError({
      code: ['Project', 'NewFolderParentMissing'],
      message: translate('content:mainContent.folderLocationRequired'),
    });
  }
  const folderPath = path.join(parentPath, validateNewFolderName(folderName, translate));
  try {
    await assertReadable(parentPath);
    await mkdir(folderPath);
  } catch (cause) {
    const exists = (cause as NodeJS.ErrnoException).code === 'EEXIST';
    throw new AppError({
      code: ['Project', exists ? 'NewFolderAlreadyExists' : 'NewFolderCreateFailed'],
      message: translate(`content:mainContent.${exists ? 'folderAlreadyExists' : 'folderCreateFailed'}`),
      folderPath,
      cause,
    });
  }
  return { folderPath };
}
