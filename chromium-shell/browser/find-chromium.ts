/*
 * Finds the executable to launch: an explicit setting wins unchecked, otherwise candidate paths
 * are built for the platform and the first executable one is taken. Building the list touches no
 * files.
 */
import { accessSync, constants } from 'node:fs';
import path from 'node:path';

/** The browser in `TORVAN_CHROMIUM`, or the first one found on the system. */
export function findChromium(): string | undefined {
  return process.env.TORVAN_CHROMIUM || placesOfChromium(process.platform, process.env).find(isProgram);
}

/** Paths of Chromium-based browsers on each system, in order of preference. */
export function placesOfChromium(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): string[] {
  switch (platform) {
    case 'win32':
      return combine(
        [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA],
        [
          'Chromium\\Application\\chrome.exe',
          'Google\\Chrome\\Application\\chrome.exe',
          'Microsoft\\Edge\\Application\\msedge.exe',
        ],
        path.win32,
      );
    case 'darwin':
      // Without HOME the second folder becomes `undefined/Applications`, which is not absolute and
      // therefore dropped.
      return combine(
        ['/Applications', `${env.HOME}/Applications`],
        ['Chromium', 'Google Chrome', 'Microsoft Edge'].map((name) => `${name}.app/Contents/MacOS/${name}`),
      );
    default:
      return combine(env.PATH?.split(':') ?? [], [
        'chromium',
        'chromium-browser',
        'google-chrome',
        'google-chrome-stable',
        'microsoft-edge',
      ]);
  }
}

/**
 * Names form the outer loop: with `/a` and `/b`, `chromium` in `/b` still comes before
 * `google-chrome` in `/a`. Unset and relative folders are left out, so the result never depends on
 * the working directory.
 */
function combine(
  folders: (string | undefined)[],
  names: string[],
  { isAbsolute, join } = path.posix,
): string[] {
  const known = folders.filter((folder) => folder !== undefined && isAbsolute(folder)) as string[];
  return names.flatMap((name) => known.map((folder) => join(folder, name)));
}

function isProgram(file: string): boolean {
  try {
    // Throws if the file is missing or not executable; Windows only checks that it exists.
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
