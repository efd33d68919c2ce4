import { baseName, pathCompareKey, relativeWithin, resolveInProject } from '#renderer/shared/paths.ts';
import { comparableName } from '#shared/documents/names.ts';

interface Origin {
  filename: string | undefined;
  /** Where the file lay when it was cited, if that is known. */
  filePath: string | undefined;
}

/**
 * Finds the current file of a cited document. A file of the same name in another folder is another document,
 * unless the whole project has been moved.
 */
export function findSource(
  paths: Iterable<string>,
  { filename, filePath }: Origin,
  projectPath: string | null,
): string | undefined {
  if (!filename) return undefined;
  const named = [...paths].filter((path) => comparableName(baseName(path)) === comparableName(filename));
  if (filePath && projectPath && relativeWithin(filePath, projectPath) !== undefined) {
    const key = pathCompareKey(filePath);
    return named.find((path) => pathCompareKey(resolveInProject(path, projectPath)) === key);
  }
  return named.length === 1 ? named[0] : undefined;
}
