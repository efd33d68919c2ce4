import { folderName } from '../../../core/menu/folder-label.ts';

/** The name of the folder; for the root of a drive its letter. */
export function projectNameOf(folderPath: string, platform: NodeJS.Platform = process.platform): string {
  const name = folderName(folderPath, platform);
  return platform === 'win32' ? name.replace(/\\$/, '') : name;
}
