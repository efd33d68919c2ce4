import type { JumpListCategory, JumpListItem } from 'electron';
import type { Translate } from '../i18n/i18n-service.ts';
import { folderName } from './folder-label.ts';

const FOLDER_ICON = { iconPath: 'C:\\Windows\\System32\\imageres.dll', iconIndex: 265 };
/** Windows rejects tasks with a longer description. */
const MAX_DESCRIPTION_LENGTH = 260;

interface JumpListOptions {
  program: string;
  /** Arguments that every task needs in front of its own. */
  launchArguments: readonly string[];
  /**
   * Entries that the user has removed from the list. Windows rejects a whole category that contains one of
   * them again.
   */
  removedItems: readonly JumpListItem[];
  translate: Translate;
}

/**
 * The jump list of the Windows taskbar button. Each task launches the program again, which passes its
 * arguments to the running instance.
 */
export function buildJumpList(
  folderPaths: readonly string[],
  { program, launchArguments, removedItems, translate }: JumpListOptions,
): JumpListCategory[] {
  const argsFor = (request: string) => [...launchArguments.map(quote), request].join(' ');
  const newWindow: JumpListItem = {
    type: 'task',
    program,
    args: argsFor('--open-project'),
    iconPath: program,
    iconIndex: 0,
    title: translate('menu:jumpList.newWindow'),
  };
  const folders = folderPaths
    .map(
      (folderPath): JumpListItem => ({
        type: 'task',
        program,
        args: argsFor(`--open-project=${quote(folderPath)}`),
        ...FOLDER_ICON,
        title: folderName(folderPath, 'win32'),
        description: folderPath.slice(0, MAX_DESCRIPTION_LENGTH),
      }),
    )
    .filter(({ args }) => !removedItems.some((removed) => removed.args === args));
  return [
    ...(folders.length > 0
      ? [{ type: 'custom' as const, name: translate('menu:jumpList.recentFolders'), items: folders }]
      : []),
    { type: 'tasks', items: [newWindow] },
  ];
}

/** A backslash before a quote escapes it, so the trailing one of "D:\" has to be doubled. */
function quote(text: string): string {
  return `"${text.replace(/\\+$/, '$&$&')}"`;
}
