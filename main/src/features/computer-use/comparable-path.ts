import type { ComputerPlatform } from '#shared/computer-use/apps.ts';

/** The form in which paths are compared. Windows ignores the case. */
export function comparablePath(platform: ComputerPlatform, path: string): string {
  return platform === 'windows' ? path.toLowerCase() : path;
}
