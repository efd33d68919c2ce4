import path from 'node:path';

// biome-ignore lint/suspicious/noControlCharactersInRegex: file systems refuse them.
export const RESERVED_CHARACTERS = /[<>:/\\|?*"\x00-\x1f]/g;
const DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\..*)?$/i;
const SHORTCUT_EXTENSIONS = ['.lnk', '.alias', '.url'];

/**
 * Reserved device names of Windows, with any extension. Rejected everywhere, because folders are shared
 * between systems.
 */
export function isDeviceName(name: string): boolean {
  return DEVICE_NAME.test(name);
}

/** Whether the trimmed name is valid on every system. */
export function isFolderName(name: string): boolean {
  const isReserved = name.search(RESERVED_CHARACTERS) !== -1 || isDeviceName(name);
  return name !== '' && !isReserved && !name.endsWith('.');
}

export function isShortcutFile(filePath: string): boolean {
  return SHORTCUT_EXTENSIONS.includes(path.extname(filePath).toLowerCase());
}

/** The Windows folder itself, and everything in system32. */
export function isWindowsSystemDir(folderPath: string, env: NodeJS.ProcessEnv = process.env): boolean {
  const windowsFolder = env.SystemRoot ?? env.WINDIR;
  if (!windowsFolder) return false;
  const [wanted, windows] = [folderPath, windowsFolder].map((place) =>
    path.win32.resolve(place).toLowerCase(),
  ) as [string, string];
  const system32 = path.win32.join(windows, 'system32');
  return wanted === windows || wanted === system32 || wanted.startsWith(`${system32}\\`);
}
