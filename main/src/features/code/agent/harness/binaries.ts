import { existsSync } from 'node:fs';
import { join } from 'node:path';

export interface HarnessBinaries {
  /** The agent server. */
  opencode: string;
  /** Its search tool. */
  ripgrep?: string;
}

const ending = process.platform === 'win32' ? '.exe' : '';

/** The first of the folders that has the agent server; undefined where none does. */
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
  throw new Error(
    '하네스 실행 파일이 없습니다. 설치본이면 다시 설치하고, 개발 실행이면 "npm run code-harness"로 받아 주세요.' +
      `\n찾은 위치: ${places}`,
  );
}
