import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';

export interface HarnessBinaries {
  /** The agent server. */
  opencode: string;
  /** The program with which the agent server searches files. */
  ripgrep?: string;
}

const ending = process.platform === 'win32' ? '.exe' : '';

/** Finds the agent's programs in the first folder that has the agent server. */
export function lookForHarness(folders: readonly string[]): HarnessBinaries | undefined {
  const folder = folders.find((each) => existsSync(join(each, `opencode${ending}`)));
  if (folder === undefined) return undefined;
  const ripgrep = join(folder, `rg${ending}`);
  return { opencode: join(folder, `opencode${ending}`), ...(existsSync(ripgrep) && { ripgrep }) };
}

export function findHarnessBinaries(folders: readonly (string | undefined)[]): HarnessBinaries {
  const given = folders.filter((folder): folder is string => Boolean(folder));
  const found = lookForHarness(given);
  if (found) return found;
  const places = given.map((folder) => join(folder, `opencode${ending}`)).join(', ');
  throw new AppError({ code: ['Code', 'HarnessMissing'], message: 'The agent server is missing', places });
}
