import { accessSync, constants } from 'node:fs';
import path from 'node:path';

/** The browser that `TORVAN_CHROMIUM` names, or the first known one that is installed. */
export function findChromium(): string | undefined {
  return process.env.TORVAN_CHROMIUM || placesOfChromium(process.platform, process.env).find(isProgram);
}

/** Where each system has Chromium and the browsers that are built on it, the preferred one first. */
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
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
