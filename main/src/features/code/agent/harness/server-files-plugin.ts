import { refusals } from './refusals.ts';

/**
 * The source of a plugin that keeps the agent server from writing over what others have saved. The server works out a
 * file's new text before it asks the user, and would write that text whatever the file holds by then. With the plugin it
 * compares the file with what it has read, and in the same moment puts the new file into its place.
 *
 * `home` has the server's own files, which nobody else writes.
 */
export function serverFilesPlugin(home: string): string {
  return String.raw`import { createHash, randomUUID } from 'node:crypto';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import files from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';

const OUTDATED = ${JSON.stringify(refusals.outdated)};
const home = ${JSON.stringify(home)} + sep;
const { readFile, writeFile } = files;
const isGuarded = (path, options) => typeof path === 'string' && !path.startsWith(home) && options === undefined;
const digest = (bytes) => createHash('sha256').update(bytes).digest('hex');
/** By path, what the server has last read or written there. */
const known = new Map();

files.readFile = async (path, options) => {
  const bytes = await readFile(path, options);
  if (isGuarded(path, options)) known.set(path, digest(bytes));
  return bytes;
};

files.writeFile = async (path, bytes, options) => {
  if (!isGuarded(path, options)) return writeFile(path, bytes, options);
  const place = await files.realpath(path).catch(() => path);
  const before = await files.stat(place).catch(() => undefined);
  const copy = join(dirname(place), '.' + randomUUID() + '.tmp');
  // A new file would lose the other names of this one, or its owner.
  const isReplaced = !before || (before.nlink === 1 && before.uid === process.getuid?.());
  const isCopied = isReplaced && (await writeFile(copy, bytes, { flag: 'wx', mode: before?.mode }).then(() => true, () => false));
  try {
    if (isCopied && before) await files.chmod(copy, before.mode);
    assertKnown(path, place);
    if (!isCopied || !replace(copy, place)) writeFileSync(place, bytes);
    known.set(path, digest(bytes));
  } finally {
    if (isCopied) await files.rm(copy, { force: true });
  }
};

function assertKnown(path, place) {
  let now;
  try {
    now = readFileSync(place);
  } catch (error) {
    if (error.code === 'ENOENT') return;
    throw error;
  }
  if (digest(now) !== known.get(path)) throw new Error(OUTDATED);
}

/** Windows replaces no file that another program has open. */
function replace(copy, place) {
  try {
    renameSync(copy, place);
    return true;
  } catch {
    return false;
  }
}

export default {
  id: 'torvan.server-files',
  async setup({ tool }) {
    // The agent would only hear that the file could not be written.
    await tool.hook('execute.after', ({ error }) => {
      for (let cause = error; cause; cause = cause.error ?? cause.cause)
        if (cause.message === OUTDATED) error.message = OUTDATED;
    });
  },
};
`;
}
