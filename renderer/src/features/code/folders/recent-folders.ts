import { readLocally } from '#renderer/shared/storage/keep-locally.ts';

/** The key under which earlier versions stored one list for all accounts. */
const FORMER_KEY = 'torvan.code.recentFolders';
const MOST = 10;

/** The folders in which the signed-in user has used the agent, the latest first. */
export async function loadRecentCodeFolders(): Promise<string[]> {
  const folders = await window.torvan.code.recentFolders(formerFolders());
  if (!folders.ok) return [];
  localStorage.removeItem(FORMER_KEY);
  return folders.data;
}

function formerFolders(): string[] {
  try {
    const stored: unknown = JSON.parse(readLocally(FORMER_KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter((folder) => typeof folder === 'string') : [];
  } catch {
    return [];
  }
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
