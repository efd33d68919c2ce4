import { keepLocally, readLocally } from '#renderer/shared/keep-locally.ts';

const KEY = 'torvan.code.recentFolders';
const MOST = 10;

/** The folders in which people worked with the agent, the latest first. */
export function loadRecentCodeFolders(): string[] {
  try {
    const stored: unknown = JSON.parse(readLocally(KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter((folder) => typeof folder === 'string') : [];
  } catch {
    return [];
  }
}

export function saveRecentCodeFolders(folders: readonly string[]): void {
  keepLocally(KEY, JSON.stringify(folders));
}

export function addRecentCodeFolder(folders: readonly string[], folder: string): string[] {
  return [folder, ...removeRecentCodeFolder(folders, folder)].slice(0, MOST);
}

export function removeRecentCodeFolder(folders: readonly string[], folder: string): string[] {
  return folders.filter((other) => other !== folder);
}

export function folderDisplayName(path: string): string {
  return path.split(/[\\/]/).findLast((segment) => segment !== '') ?? path;
}
