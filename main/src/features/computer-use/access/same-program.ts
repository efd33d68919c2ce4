import type { ComputerPlatform } from '#shared/computer-use/apps.ts';
import type { KnownApp } from './app-names.ts';

/** What identifies an application. On Windows several programs have the same file name. */
export type AppIdentity = Pick<KnownApp, 'id' | 'path'>;

/** Whether a permission for one application is one for the other. Earlier settings have no path. */
export function isSameProgram(platform: ComputerPlatform, allowed: AppIdentity, app: AppIdentity): boolean {
  if (allowed.id !== app.id) return false;
  return platform === 'mac' || !allowed.path || placeOf(allowed.path) === placeOf(app.path ?? '');
}

/**
 * The path of a program as it stays when the program is updated, also by adding a folder for the new version. Some parts of
 * Windows only open their successor from the Store, which has another folder.
 */
function placeOf(path: string): string {
  const lower = path.toLowerCase().replaceAll('/', '\\');
  if (/^[a-z]:\\windows\\|\\windowsapps\\(microsoft\.|[^\\]+$)/.test(lower)) return 'windows';
  return lower
    .replace(/(?<=\\windowsapps\\[^\\_]+)_[^\\]+/, '')
    .replaceAll(/\\(?:app-|v)?\d+(?:\.\d+)+(?=\\)/g, '')
    .replaceAll(/\d+(?:\.\d+)+/g, '');
}
