import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Where the stand-in and Electron let the browser keep cookies, as every browser does: none of the application's. */
const BROWSER_PROFILES = ['chromium-shell/profile', 'Partitions'];

/** The files of the application that hold one of the texts. */
export async function filesHolding(userData: string, texts: readonly string[]): Promise<string[]> {
  return (await allFilesHolding(userData, texts)).filter((file) => !isOfBrowser(userData, file));
}

/** Likewise those in which the browser keeps what pages have read, under the address that it came from. */
export async function browserFilesHolding(userData: string, texts: readonly string[]): Promise<string[]> {
  return (await allFilesHolding(userData, texts)).filter((file) => isOfBrowser(userData, file));
}

async function allFilesHolding(userData: string, texts: readonly string[]): Promise<string[]> {
  const entries = await readdir(userData, { recursive: true, withFileTypes: true });
  const files = entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name));
  // A running browser removes some of its own meanwhile.
  const contents = await Promise.all(files.map((file) => readFile(file).catch(() => Buffer.alloc(0))));
  // Browsers store some texts with two bytes for each character.
  const forms = texts.flatMap((text) => [Buffer.from(text), Buffer.from(text, 'utf16le')]);
  return files.filter((_file, index) => forms.some((form) => contents[index]?.includes(form)));
}

function isOfBrowser(userData: string, file: string): boolean {
  return BROWSER_PROFILES.some((folder) => file.startsWith(join(userData, folder)));
}
