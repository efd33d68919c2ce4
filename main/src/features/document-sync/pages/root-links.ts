import { readdir, realpath } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * Where the links lead that stand at the top of a project, by their names: a project that joins several
 * folders consists of them. Links that lead nowhere are left out.
 */
export async function resolveRootLinks(root: string): Promise<Map<string, string>> {
  const entries = await readdir(root, { withFileTypes: true }).catch(() => []);
  const links = entries
    .filter((entry) => entry.isSymbolicLink())
    .map(async ({ name }) => [name, await realpath(join(root, name)).catch(() => undefined)] as const);
  const resolved = await Promise.all(links);
  return new Map(resolved.flatMap(([name, target]) => (target === undefined ? [] : [[name, target]])));
}
