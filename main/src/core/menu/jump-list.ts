import type { JumpListCategory, JumpListItem } from 'electron';
import type { Translate } from '../i18n/i18n-service.ts';
import { folderName } from './folder-label.ts';

const FOLDER_ICON = { iconPath: 'C:\\Windows\\System32\\imageres.dll', iconIndex: 265 };
/** Windows refuses a task whose description is longer. */
const MAX_DESCRIPTION_LENGTH = 260;

interface JumpListOptions {
  program: string;
  /** What the program needs before what a task asks for. */
  launchArguments: readonly string[];
  /** By the user, since the last list: Windows hides all folders where one of these comes back at once. */
  removedItems: readonly JumpListItem[];
  translate: Translate;
}

/** The menu of the Windows taskbar button. Each task starts the program again, which reaches the running one. */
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

/** Before a quote Windows reads a backslash as its escape: the one at the end of "D:\" has to be doubled. */
function quote(text: string): string {
  return `"${text.replace(/\\+$/, '$&$&')}"`;
}
