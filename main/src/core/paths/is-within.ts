import { isAbsolute, relative, resolve } from 'node:path';

/** Whether the path is the directory itself or lies anywhere below it. */
export function isWithin(directory: string, path: string): boolean {
  const way = relative(resolve(directory), resolve(path));
  return way === '' || !(way.split(/[\\/]/)[0] === '..' || isAbsolute(way));
}
