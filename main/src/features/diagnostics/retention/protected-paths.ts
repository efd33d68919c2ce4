import { isWithin } from '../../../core/paths/is-within.ts';

/** Whether the path must not be deleted, because it or a parent is protected. */
export function isProtected(path: string, protectedPaths: readonly string[]): boolean {
  return protectedPaths.some((kept) => isWithin(kept, path));
}
