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
export function findChromium(env: NodeJS.ProcessEnv = process.env): string {
  if (env.TORVAN_CHROMIUM) return env.TORVAN_CHROMIUM;
  const folders = (env.PATH ?? '').split(path.delimiter).filter(path.isAbsolute);
  const candidates = PROGRAM_NAMES.flatMap((name) => folders.map((folder) => path.join(folder, name)));
  const found = candidates.find(isProgram);
  if (!found)
    throw new Error('No Chromium, Chrome or Edge found. Install one, or name it in TORVAN_CHROMIUM.');
  return found;
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
