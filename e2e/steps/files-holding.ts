import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Where the stand-in and Electron let the browser keep cookies, as every browser does: none of the application's. */
const BROWSER_PROFILES = ['chromium-shell/profile', 'Partitions'];

/** The files of the application that hold one of the texts. */
export async function filesHolding(userData: string, texts: readonly string[]): Promise<string[]> {
  const profiles = BROWSER_PROFILES.map((folder) => join(userData, folder));
  const entries = await readdir(userData, { recursive: true, withFileTypes: true });
  const files = entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((file) => !profiles.some((folder) => file.startsWith(folder)));
  const contents = await Promise.all(files.map((file) => readFile(file)));
  return files.filter((_file, index) => texts.some((text) => contents[index]?.includes(text)));
}
