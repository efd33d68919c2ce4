import path from 'node:path';

function pathOf(platform: NodeJS.Platform): path.PlatformPath {
  return platform === 'win32' ? path.win32 : path.posix;
}

/** The last part of the path; for the root of a drive the path itself. */
export function folderName(folderPath: string, platform: NodeJS.Platform): string {
  return pathOf(platform).basename(folderPath) || folderPath;
}

/** The name for a menu, where a single "&" would be left out and mark the next letter as a key. */
export function folderLabel(folderPath: string, platform: NodeJS.Platform): string {
  return folderName(folderPath, platform).replaceAll('&', '&&');
}

/** The full path, with "~" for the user's home folder. */
export function shortenHome(folderPath: string, homePath: string, platform: NodeJS.Platform): string {
  const isInHome = folderPath === homePath || folderPath.startsWith(homePath + pathOf(platform).sep);
  return isInHome ? `~${folderPath.slice(homePath.length)}` : folderPath;
}
