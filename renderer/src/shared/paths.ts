import { comparableName } from '#shared/documents/names.ts';

/**
 * Paths as the main process reports them, taken apart and put together as text. Nothing here touches
 * the file system or throws. Letter case is ignored where the platform's file system ignores it.
 */

const platform = detectPlatform();
const isWindows = platform === 'win32';

export const pathSeparator = isWindows ? '\\' : '/';

interface PathSegment {
  name: string;
  /** Up to and with this segment. */
  path: string;
}

export function trimLeadingSeparators(path: string): string {
  let start = 0;
  while (path[start] === pathSeparator) start++;
  return path.slice(start);
}

/** A root stays a root. */
export function trimTrailingSeparators(path: string): string {
  let end = path.length;
  while (end > 1 && path[end - 1] === pathSeparator && !isDriveRoot(path.slice(0, end))) end--;
  return path.slice(0, end);
}

export function trimSeparators(path: string): string {
  return trimLeadingSeparators(trimTrailingSeparators(path));
}

export function isAbsolutePath(path: string): boolean {
  return isWindows ? /^(?:[a-z]:\\|\\\\)/i.test(path) : path.startsWith('/');
}

export function joinPath(base: string, ...parts: string[]): string {
  return parts
    .map(trimSeparators)
    .filter((part) => part !== '')
    .reduce((path, part) => (path === '' ? part : asFolder(path) + part), trimTrailingSeparators(base));
}

export function baseName(path: string): string {
  const trimmed = trimTrailingSeparators(path);
  return trimmed.slice(trimmed.lastIndexOf(pathSeparator) + 1) || path;
}

/** In lower case and without the dot; empty for a name without one and for a name that only begins with one. */
export function extensionOf(fileName: string): string {
  const [stem, ...endings] = fileName.split('.');
  return stem ? (endings.at(-1)?.toLowerCase() ?? '') : '';
}

/** Absent for what lies in a root, and for a single name. */
export function parentPath(path: string): string | undefined {
  const trimmed = trimTrailingSeparators(path);
  const parent = trimmed.slice(0, Math.max(0, trimmed.lastIndexOf(pathSeparator)));
  return parent === '' || isDrive(parent) ? undefined : parent;
}

/** The path as the project's documents know it; one that lies elsewhere stays as it is. */
export function toProjectRelativePath(path: string, projectPath: string | null | undefined): string {
  if (!projectPath || !isAbsolutePath(path)) return trimLeadingSeparators(path);
  return relativeWithin(path, projectPath) ?? path;
}

export function resolveInProject(path: string, projectPath: string | null | undefined): string {
  return path === '' || !projectPath || isAbsolutePath(path) ? path : joinPath(projectPath, path);
}

/** The way from the root to the path: empty when they are the same, absent when the path lies elsewhere. */
export function relativeWithin(path: string, root: string | null | undefined): string | undefined {
  if (!root) return path;
  const [inner, outer] = [path, root].map(trimTrailingSeparators) as [string, string];
  if (pathCompareKey(inner) === pathCompareKey(outer)) return '';
  const folder = asFolder(outer);
  if (!pathCompareKey(inner).startsWith(pathCompareKey(folder))) return undefined;
  // By parts: in another form or case the same folder may be longer.
  return inner
    .split(pathSeparator)
    .slice(folder.split(pathSeparator).length - 1)
    .join(pathSeparator);
}

export function isStrictlyInside(path: string, root: string | null | undefined): boolean {
  return Boolean(relativeWithin(path, root));
}

/** For people: the way from the user's own folder begins with "~". */
export function shortenHomePath(path: string, homePath: string): string {
  const rest = homePath === '' ? undefined : relativeWithin(path, homePath);
  return rest === undefined ? path : joinPath('~', rest);
}

/** The folders between the project and the path, the outermost first, relative to the project. */
export function ancestorFolderPaths(path: string, projectPath: string | null | undefined): string[] {
  const segments = parentPath(toProjectRelativePath(path, projectPath))?.split(pathSeparator) ?? [];
  return segments.map((_, index) => segments.slice(0, index + 1).join(pathSeparator));
}

/** What a breadcrumb shows. A drive belongs to every path and is no segment of its own. */
export function pathSegments(path: string): PathSegment[] {
  const names = path.split(pathSeparator).filter((name) => name !== '');
  const drive = isDrive(names[0]) ? names.splice(0, 1) : [];
  return names.map((name, index) => ({
    name,
    path: [...drive, ...names.slice(0, index + 1)].join(pathSeparator),
  }));
}

function detectPlatform(): string {
  // Tests without a page have no bridge.
  const { platform: published } = globalThis as { platform?: unknown };
  if (typeof published === 'string' && published !== '') return published;
  return navigator.userAgent.includes('Mac') ? 'darwin' : 'win32';
}

function isDrive(text: string | undefined): boolean {
  return isWindows && /^[a-z]:$/i.test(text ?? '');
}

function isDriveRoot(path: string): boolean {
  return isWindows && /^[a-z]:\\$/i.test(path);
}

/** Equal for paths that lead to the same file. */
export function pathCompareKey(path: string): string {
  const comparable = comparableName(path);
  return isWindows ? comparable.toLowerCase() : comparable;
}

/** A root ends with a separator already; a second one would match nothing. */
function asFolder(path: string): string {
  return path.endsWith(pathSeparator) ? path : path + pathSeparator;
}
