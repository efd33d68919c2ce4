import { AppError } from '#shared/errors/app-error.ts';
import { userFiles } from '../../core/user-files/user-files.ts';

/** Programs started in a missing folder fail with errors that don't name it. */
export async function assertFolder(folder: string): Promise<void> {
  try {
    await userFiles.checkListable(folder);
  } catch (cause) {
    throw new AppError({ code: ['Code', 'FolderMissing'], message: 'The folder is missing', folder, cause });
  }
}
