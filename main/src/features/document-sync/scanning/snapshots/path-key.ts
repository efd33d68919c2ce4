import path from 'node:path';

/**
 * How paths of a folder are compared, whichever form they come in: relative, with "/" between their parts, on
 * Windows in lower case. The folder itself and whatever lies outside of it is the empty key. For display,
 * Windows paths keep their spelling.
 */
export function normalizePathKey(
  basePath: string,
  { display = false }: { display?: boolean } = {},
): (path: string) => string {
  const isWindows = path.win32.isAbsolute(basePath) && !path.posix.isAbsolute(basePath);
  const { isAbsolute, relative, normalize } = isWindows ? path.win32 : path.posix;
  return (text) => {
    const normalized = normalize(isAbsolute(text) ? relative(basePath, text) : text);
    const key = (isWindows ? normalized.replaceAll('\\', '/') : normalized).replace(/\/$/, '');
    if (key === '.' || key === '..' || key.startsWith('../') || isAbsolute(key)) return '';
    if (!isWindows) return key;
    return display ? key.replaceAll('/', '\\') : key.toLowerCase();
  };
}
