import { stat } from 'node:fs/promises';
import { withinTimeLimit } from '../../../core/time-limit.ts';

/** A drive that has gone may take a minute to say so, and the user waits. */
const TIME_LIMIT_MS = 5000;

/** Each question to a silent drive holds one of the few threads that read files, so none is asked twice. */
const pendingAnswers = new Map<string, Promise<boolean>>();

/** Whether the folder is there, also at the end of a link. */
export async function isFolder(folderPath: string): Promise<boolean> {
  const answer = pendingAnswers.get(folderPath) ?? askForFolder(folderPath);
  return withinTimeLimit(answer, TIME_LIMIT_MS).catch(() => false);
}

function askForFolder(folderPath: string): Promise<boolean> {
  const answer = stat(folderPath)
    .then(
      (status) => status.isDirectory(),
      () => false,
    )
    .finally(() => pendingAnswers.delete(folderPath));
  pendingAnswers.set(folderPath, answer);
  return answer;
}
