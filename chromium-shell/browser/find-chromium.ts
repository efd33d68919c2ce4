import { accessSync, constants } from 'node:fs';
import path from 'node:path';

const PROGRAM_NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
];

/** The browser that `TORVAN_CHROMIUM` names, or the first known one on the path. */
export function findChromium(): string | undefined {
  const { TORVAN_CHROMIUM, PATH = '' } = process.env;
  if (TORVAN_CHROMIUM) return TORVAN_CHROMIUM;
  const folders = PATH.split(path.delimiter).filter(path.isAbsolute);
  return PROGRAM_NAMES.flatMap((name) => folders.map((folder) => path.join(folder, name))).find(isProgram);
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
