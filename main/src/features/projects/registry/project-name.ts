import { folderName } from '../../../core/menu/folder-label.ts';

/** A project is called by its folder, and the root of a drive by its letter. */
export function projectNameOf(folderPath: string, platform: NodeJS.Platform = process.platform): string {
  const name = folderName(folderPath, platform);
  return platform === 'win32' ? name.replace(/\\$/, '') : name;
}
