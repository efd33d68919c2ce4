import type { MenuItemConstructorOptions } from 'electron';
import type { Translate } from '../i18n/i18n-service.ts';
import { folderLabel } from './folder-label.ts';

export interface DockMenuContext {
  translate: Translate;
  openOrFocusProject(folderPath: string): void;
  createNewWindow(): void;
}

/** The menu of the macOS dock icon. */
export function buildDockMenu(
  folderPaths: readonly string[],
  { translate, openOrFocusProject, createNewWindow }: DockMenuContext,
): MenuItemConstructorOptions[] {
  const folders = folderPaths.map((folderPath) => ({
    label: folderLabel(folderPath, 'darwin'),
    click: () => openOrFocusProject(folderPath),
  }));
  return [
    ...folders,
    ...(folders.length > 0 ? [{ type: 'separator' as const }] : []),
    { label: translate('menu:jumpList.newWindow'), click: () => createNewWindow() },
  ];
}
