import path from 'node:path';

export interface FolderPathOptions {
  /** What a relative path starts from. */
  workingDirectory?: string;
  platform?: NodeJS.Platform;
}

/**
 * One spelling for each folder: absolute, without a separator at its end, with a capital drive letter.
 * Windows, projects and document sync compare folders by their text, so every path that enters passes here.
 */
export function normalizeFolderPath(folderPath: string, options: FolderPathOptions = {}): string {
  const { workingDirectory = process.cwd(), platform = process.platform } = options;
  if (platform !== 'win32') return path.posix.resolve(workingDirectory, folderPath);
  return (
    path.win32
      .resolve(workingDirectory, folderPath)
      .replace(/^[a-z]:/, (drive) => drive.toUpperCase())
      // Only Node.js ends the root of a share with a separator; dialogs and people don't.
      .replace(/^(\\\\.+)\\$/, '$1')
  );
}
