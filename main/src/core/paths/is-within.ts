import { isAbsolute, relative, resolve } from 'node:path';

/** Whether a path is the directory or lies in it, at any depth. */
export function isWithin(directory: string, path: string): boolean {
  const way = relative(resolve(directory), resolve(path));
  return way === '' || !(way.split(/[\\/]/)[0] === '..' || isAbsolute(way));
}
