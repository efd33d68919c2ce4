import type { FolderState } from '#shared/ipc/namespaces/project.ts';
import { withinTimeLimit } from '../../../core/async/within-time-limit.ts';
import { assertReadable } from './assert-readable.ts';

/** A drive that has gone may take a minute to say so, and the user waits. */
const TIME_LIMIT_MS = 5000;

/** Each question to a silent drive holds one of the few threads that read files, so none is asked twice. */
const pendingAnswers = new Map<string, Promise<FolderState>>();

/** What is to be had of the folder right now, also at the end of a link. Never fails. */
export async function getFolderState(folderPath: string): Promise<FolderState> {
  const answer = pendingAnswers.get(folderPath) ?? askForFolder(folderPath);
  return withinTimeLimit(answer, TIME_LIMIT_MS).catch(() => 'missing');
}

/** Whether the folder is there, readable or not. */
export async function isFolder(folderPath: string): Promise<boolean> {
  return (await getFolderState(folderPath)) !== 'missing';
}

function askForFolder(folderPath: string): Promise<FolderState> {
  const answer = assertReadable(folderPath)
    .then(
      () => 'readable' as const,
      ({ code }: NodeJS.ErrnoException) => (code === 'EACCES' || code === 'EPERM' ? 'unreadable' : 'missing'),
    )
    .finally(() => pendingAnswers.delete(folderPath));
  pendingAnswers.set(folderPath, answer);
  return answer;
}
