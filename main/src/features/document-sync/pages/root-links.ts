import { join } from 'node:path';
import { userFiles } from '../../../core/user-files/user-files.ts';

/**
 * Where the links lead that stand at the top of a project, by their names: a project that joins several
 * folders consists of them. Links that lead nowhere are left out.
 */
export async function resolveRootLinks(root: string): Promise<Map<string, string>> {
  const entries = await userFiles.readFolder(root).catch(() => []);
  const links = entries
    .filter((entry) => entry.kind === 'link')
    .map(
      async ({ name }) => [name, await userFiles.realpath(join(root, name)).catch(() => undefined)] as const,
    );
  const resolved = await Promise.all(links);
  return new Map(resolved.flatMap(([name, target]) => (target === undefined ? [] : [[name, target]])));
}
