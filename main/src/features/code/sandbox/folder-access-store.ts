import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { FolderAccess } from '#shared/ipc/namespaces/code.ts';

/** What the user has opened to the agent, by folder. Every account has a file of its own. */
export function createFolderAccessStore(fileOfAccount: () => string) {
  const readAll = (): Record<string, unknown> => {
    try {
      const stored: unknown = JSON.parse(readFileSync(fileOfAccount(), 'utf8'));
      return typeof stored === 'object' && stored !== null ? { ...stored } : {};
    } catch {
      return {};
    }
  };
  return {
    get(folder: string): FolderAccess {
      const all = readAll();
      return grantsIn(Object.hasOwn(all, folder) ? all[folder] : undefined);
    },

    set(folder: string, grants: FolderAccess): void {
      const { [folder]: _former, ...others } = readAll();
      const { envFiles, aws } = grantsIn(grants);
      const all = envFiles || aws ? { ...others, [folder]: { envFiles, aws } } : others;
      const file = fileOfAccount();
      mkdirSync(dirname(file), { recursive: true });
      // A full disk would leave half a file, and with it no grants at all.
      writeFileSync(`${file}.new`, JSON.stringify(all, null, 2));
      renameSync(`${file}.new`, file);
    },
  };
}

/** Only `true` grants: the value comes from a file that anybody may have edited, or from a page. */
function grantsIn(value: unknown): FolderAccess {
  const { envFiles, aws } = (value ?? {}) as Record<string, unknown>;
  return { envFiles: envFiles === true, aws: aws === true };
}
