import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { FolderAccess } from '#shared/ipc/namespaces/code.ts';

/** What the user has allowed the agent to read besides its folder, for each folder. Every account has its own file. */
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
      // Written to a new file first: a full disk would otherwise leave half a file, and all grants would be lost.
      writeFileSync(`${file}.new`, JSON.stringify(all, null, 2));
      renameSync(`${file}.new`, file);
    },
  };
}

/** Accepts nothing but `true`: the value comes from a page, or from a file that may have been edited. */
function grantsIn(value: unknown): FolderAccess {
  const { envFiles, aws } = (value ?? {}) as Record<string, unknown>;
  return { envFiles: envFiles === true, aws: aws === true };
}
