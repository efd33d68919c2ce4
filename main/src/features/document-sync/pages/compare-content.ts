import { pause } from '../../../core/async/pause.ts';

/** A drive that doesn't respond keeps nobody from a document that is known. */
const FOUND_WITHIN_MS = 3000;
/** The hash of a file that has not changed is known, and there at once. */
const READ_WITHIN_MS = 1000;

interface ContentReader<File> {
  /** Nothing for a file that has gone. */
  find(): Promise<File | undefined>;
  /** Gives the hash. */
  read(file: File): Promise<string>;
}

/** Whether a file still has this content, as far as that can be told while somebody waits for it. */
export async function compareContent<File>(
  hash: string,
  { find, read }: ContentReader<File>,
): Promise<{ isSame: boolean; current?: string }> {
  const found = await within(FOUND_WITHIN_MS, find());
  if (!found) return { isSame: true };
  if (!found.result) return { isSame: false };
  const current = (await within(READ_WITHIN_MS, read(found.result)))?.result;
  return { isSame: current === hash, current };
}

/** Nothing if it takes longer. */
function within<Result>(
  milliseconds: number,
  work: Promise<Result>,
): Promise<{ result: Result } | undefined> {
  return Promise.race([work.then((result) => ({ result })), pause(milliseconds).then(() => undefined)]);
}
