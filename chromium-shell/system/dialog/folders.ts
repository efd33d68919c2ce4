import { existsSync } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { getFolder } from '../../environment/folders.ts';
import type { FolderContent, FolderEntry, Place, Problem } from './page/messages.ts';

const PROBLEMS: Record<string, Problem['problem']> = {
  ENOENT: 'missing',
  ENOTDIR: 'missing',
  EACCES: 'forbidden',
  EPERM: 'forbidden',
  EROFS: 'forbidden',
  EEXIST: 'exists',
};

/** The user's standard folders, if they exist. */
export function findPlaces(): Place[] {
  const names = ['home', 'desktop', 'documents', 'downloads'] as const;
  const places = names.map((name) => ({ name, path: getFolder(name) }));
  return [
    ...places.filter((place) => existsSync(place.path)),
    { name: 'computer', path: path.parse(homedir()).root },
  ];
}

/** The initial folder, and the suggested name of a new file. */
export async function findStart(defaultPath: string): Promise<{ content: FolderContent; fileName: string }> {
  const usual = [getFolder('downloads'), homedir()].find(existsSync) ?? path.parse(homedir()).root;
  const place = path.resolve(usual, defaultPath);
  for (const folder of [place, path.dirname(place), usual]) {
    const content = await readPlace(usual, folder);
    if ('problem' in content) continue;
    const fileName = content.file ?? (folder === place ? '' : place);
    return { content, fileName: path.basename(fileName) };
  }
  return { content: { folder: usual, entries: [] }, fileName: path.basename(place) };
}

/** Resolves a path typed by the user, such as `~/notes` or `../other`. */
export async function readPlace(folder: string, written: string): Promise<FolderContent | Problem> {
  const place = path.resolve(folder, written.replace(/^~(?=\/|$)/, homedir()));
  try {
    if ((await stat(place)).isDirectory()) return { folder: place, entries: await readEntries(place) };
    const parent = path.dirname(place);
    return { folder: parent, entries: await readEntries(parent), file: place };
  } catch (error) {
    return problemOf(error);
  }
}

export async function createFolder(folder: string, name: string): Promise<FolderContent | Problem> {
  try {
    const created = path.join(folder, name);
    await mkdir(created);
    return { folder: created, entries: [] };
  } catch (error) {
    return problemOf(error);
  }
}

async function readEntries(folder: string): Promise<FolderEntry[]> {
  const found = await readdir(folder, { withFileTypes: true });
  const entries = await Promise.all(
    found.map(async (entry) => {
      const entryPath = path.join(folder, entry.name);
      const isFolder = entry.isSymbolicLink() ? await isFolderAt(entryPath) : entry.isDirectory();
      return { name: entry.name, path: entryPath, isFolder };
    }),
  );
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  return entries.sort(
    (one, other) => Number(other.isFolder) - Number(one.isFolder) || compare(one.name, other.name),
  );
}

async function isFolderAt(place: string): Promise<boolean> {
  try {
    return (await stat(place)).isDirectory();
  } catch {
    return false;
  }
}

function problemOf(error: unknown): Problem {
  return { problem: PROBLEMS[(error as NodeJS.ErrnoException).code ?? ''] ?? 'other' };
}
