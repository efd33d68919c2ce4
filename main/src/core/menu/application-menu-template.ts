import type { MenuItemConstructorOptions } from 'electron';
import type { TranslationKey } from '#shared/i18n/keys.ts';
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Translate } from '../i18n/i18n-service.ts';

export interface ApplicationMenuContext {
  platform: NodeJS.Platform;
  applicationName: string;
  translate: Translate;
  /** Folders can be opened only while somebody is signed in. */
  isSignedIn: boolean;
  recentProjects: MenuItemConstructorOptions[];
  openFolderInCurrentWindow(): void;
  openFolderInNewWindow(): void;
  reloadPage(): void;
  toggleDarkMode(): void;
  changeLanguage(language: LanguageCode): void;
  openLogFolder(): void;
  /** Without it the menu has no entry for the documentation. */
  openDocumentation?: () => void;
}

const separator: MenuItemConstructorOptions = { type: 'separator' };

export function buildApplicationMenu(context: ApplicationMenuContext): MenuItemConstructorOptions[] {
  const menus = [
    fileMenu(context),
    editMenu(context),
    viewMenu(context),
    windowMenu(context),
    helpMenu(context),
  ];
  return isMac(context) ? [applicationMenu(context), ...menus] : menus;
}

function applicationMenu({ applicationName, translate }: ApplicationMenuContext): MenuItemConstructorOptions {
  return {
    label: applicationName,
    submenu: [
      roleItem(translate, 'about', 'menu:about'),
      separator,
      roleItem(translate, 'services', 'menu:services'),
      separator,
      roleItem(translate, 'hide', 'menu:hide'),
      roleItem(translate, 'hideOthers', 'menu:hideOthers'),
      roleItem(translate, 'unhide', 'menu:showAll'),
      separator,
      roleItem(translate, 'quit', 'menu:quit'),
    ],
  };
}

function fileMenu(context: ApplicationMenuContext): MenuItemConstructorOptions {
  const { translate, isSignedIn } = context;
  return {
    label: translate('menu:file'),
    submenu: [
      {
        label: translate('menu:openFolder'),
        submenu: [
          {
            label: translate('menu:openInCurrentWindow'),
            accelerator: isMac(context) ? 'Cmd+O' : 'Ctrl+O',
            enabled: isSignedIn,
            click: () => context.openFolderInCurrentWindow(),
          },
          {
            label: translate('menu:openInNewWindow'),
            accelerator: isMac(context) ? 'Cmd+Shift+O' : 'Ctrl+Shift+O',
            enabled: isSignedIn,
            click: () => context.openFolderInNewWindow(),
          },
        ],
      },
      { id: 'open-recent-menu', label: translate('menu:recentProjects'), submenu: context.recentProjects },
      separator,
      isMac(context)
        ? roleItem(translate, 'close', 'menu:closeWindow')
        : roleItem(translate, 'quit', 'menu:quit'),
    ],
  };
}

function editMenu(context: ApplicationMenuContext): MenuItemConstructorOptions {
  const { translate } = context;
  const remove = roleItem(translate, 'delete', 'menu:delete');
  const selectAll = roleItem(translate, 'selectAll', 'menu:selectAll');
  return {
    label: translate('menu:edit'),
    submenu: [
      roleItem(translate, 'undo', 'menu:undo'),
      roleItem(translate, 'redo', 'menu:redo'),
      separator,
      roleItem(translate, 'cut', 'menu:cut'),
      roleItem(translate, 'copy', 'menu:copy'),
      roleItem(translate, 'paste', 'menu:paste'),
      ...(isMac(context)
        ? [roleItem(translate, 'pasteAndMatchStyle', 'menu:pasteAndMatchStyle'), remove, selectAll]
        : [remove, separator, selectAll]),
    ],
  };
}

function viewMenu(context: ApplicationMenuContext): MenuItemConstructorOptions {
  const { translate } = context;
  return {
    label: translate('menu:view'),
    submenu: [
      {
        label: translate('menu:refresh'),
        accelerator: 'CommandOrControl+R',
        click: () => context.reloadPage(),
      },
      roleItem(translate, 'toggleDevTools', 'menu:developerTools'),
      separator,
      { ...roleItem(translate, 'resetZoom', 'menu:resetZoom'), accelerator: 'CommandOrControl+0' },
      { ...roleItem(translate, 'zoomIn', 'menu:zoomIn'), accelerator: 'CommandOrControl+=' },
      { ...roleItem(translate, 'zoomOut', 'menu:zoomOut'), accelerator: 'CommandOrControl+-' },
      separator,
      roleItem(translate, 'togglefullscreen', 'menu:toggleFullscreen'),
      separator,
      {
        label: translate('menu:darkMode'),
        accelerator: isMac(context) ? 'Cmd+Shift+D' : 'Ctrl+Shift+D',
        click: () => context.toggleDarkMode(),
      },
      separator,
      {
        label: translate('menu:language'),
        submenu: [
          { label: translate('menu:korean'), click: () => context.changeLanguage('ko') },
          { label: translate('menu:english'), click: () => context.changeLanguage('en') },
        ],
      },
    ],
  };
}

function windowMenu(context: ApplicationMenuContext): MenuItemConstructorOptions {
  const { translate } = context;
  return {
    label: translate('menu:window'),
    submenu: [
      roleItem(translate, 'minimize', 'menu:minimize'),
      roleItem(translate, 'zoom', 'menu:zoomWindow'),
      ...(isMac(context)
        ? [
            separator,
            roleItem(translate, 'front', 'menu:bringWindowToFront'),
            separator,
            roleItem(translate, 'window', 'menu:window'),
          ]
        : [roleItem(translate, 'close', 'menu:close')]),
    ],
  };
}

function helpMenu({
  translate,
  openLogFolder,
  openDocumentation,
}: ApplicationMenuContext): MenuItemConstructorOptions {
  return {
    ...roleItem(translate, 'help', 'menu:help'),
    submenu: [
      { label: translate('menu:openLogFolder'), click: () => openLogFolder() },
      ...(openDocumentation
        ? [separator, { label: translate('menu:learnMore'), click: () => openDocumentation() }]
        : []),
    ],
  };
}

/** A standard action of the platform with a translated label. */
function roleItem(
  translate: Translate,
  role: NonNullable<MenuItemConstructorOptions['role']>,
  label: TranslationKey,
): MenuItemConstructorOptions {
  return { role, label: translate(label) };
}

function isMac({ platform }: ApplicationMenuContext): boolean {
  return platform === 'darwin';
}
