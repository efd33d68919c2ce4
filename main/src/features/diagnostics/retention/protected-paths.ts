import { isAbsolute, relative, resolve } from 'node:path';

/** Whether a path is one of those that must stay, or lies within one. */
export function isProtected(path: string, protectedPaths: readonly string[]): boolean {
  return protectedPaths.some((kept) => isWithin(kept, path));
}

export function isWithin(directory: string, path: string): boolean {
  const way = relative(resolve(directory), resolve(path));
  return way === '' || !(way.split(/[\\/]/)[0] === '..' || isAbsolute(way));
}
