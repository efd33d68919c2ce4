import { isWithin } from '../../../core/paths/is-within.ts';

/** Whether a path is one of those that must stay, or lies within one. */
export function isProtected(path: string, protectedPaths: readonly string[]): boolean {
  return protectedPaths.some((kept) => isWithin(kept, path));
}
