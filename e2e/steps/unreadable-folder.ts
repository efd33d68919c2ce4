import { mkdir, rename } from 'node:fs/promises';
import { join } from 'node:path';

const DEPTH = 10;

/**
 * Makes a folder that nobody can list, whatever rights they have: its path is too long for the system. Answers what
 * makes it an ordinary one, without which it can't be deleted either.
 */
export async function makeUnreadableFolder(parent: string, name: string): Promise<AsyncDisposable> {
  const chain = join(...Array.from({ length: DEPTH }, () => 'x'.repeat(250)));
  const [outer, inner] = [join(parent, name), join(parent, `${name} inside`)];
  for (const start of [outer, inner]) await mkdir(join(start, chain), { recursive: true });
  const tooDeep = join(outer, chain, 'inside');
  await rename(inner, tooDeep);
  return { [Symbol.asyncDispose]: () => rename(tooDeep, inner) };
}
