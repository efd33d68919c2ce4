/*
 * Builds the menu entries for a project file or folder, for FileContextMenu or for a caller that
 * places them in a menu of its own. The hook reads the project, the syncable paths and the reveal
 * action, then returns plain items whose handlers act on selection. Paths come in relative to the
 * project; copying the path and adding to the chat use the resolved absolute one, while syncing
 * passes on the relative one.
 */
import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { composers } from '#renderer/features/composer/composer.ts';
import { tagPaths } from '#renderer/features/composer/tag-paths.ts';
import { rightSidebarStateAtom, showChat } from '#renderer/features/layout/layout.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { syncablePathsAtom } from '#renderer/features/project/documents.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { Menu, type MenuItem, type MenuProps } from '#renderer/shared/components/menu/menu.tsx';
import { copyStringWithFeedback } from '#renderer/shared/copy-string-with-feedback.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { resolveInProject, toProjectRelativePath } from '#renderer/shared/paths.ts';
import { forceSync } from '../file/force-sync.ts';
import { useRevealFile } from './use-reveal-file.ts';

interface FileContextMenuOptions {
  /** Relative to the project folder. */
  filePath: string | undefined;
  isFolder?: boolean;
  /** Where the menu is, so that its dividers differ from those of other items beside them. */
  variant?: 'fileTree' | 'panelTab';
  /**
   * Greys the entry out but leaves it in the menu, unlike the sync entry, which is absent when it
   * does not apply.
   */
  disableAddToChat?: boolean;
}

export function FileContextMenu({
  filePath,
  isFolder,
  disableAddToChat,
  ...menu
}: FileContextMenuOptions & Omit<MenuProps, 'items'>) {
  return <Menu {...menu} items={useFileContextMenuItems({ filePath, isFolder, disableAddToChat })} />;
}

/** What can be done with a file or folder of the project, wherever it shows. */
export function useFileContextMenuItems({
  filePath,
  isFolder = false,
  variant = 'fileTree',
  disableAddToChat = false,
}: FileContextMenuOptions): MenuItem[] {
  const { t } = useTranslation('file');
  const projectPath = useAtomValue(projectPathAtom);
  const projectId = useAtomValue(projectIdAtom);
  // Hooks must run in the same order on every render, so they come before the early return and get
  // an empty string when there is no path.
  const { label, reveal } = useRevealFile(filePath ?? '');
  // An exact match on the path as given, so it has to be written the way the set holds it.
  const isSyncable = useAtomValue(syncablePathsAtom).has(filePath ?? '');
  // An empty string counts as no path too, and gives an empty menu.
  if (!filePath) return [];

  const absolutePath = resolveInProject(filePath, projectPath);

  // Keys must be unique within a menu. These dividers carry the variant because a caller may put
  // the items next to others that have dividers as well.
  return [
    { type: 'divider', key: `file-divider-reveal-start-${variant}` },
    {
      type: 'item',
      key: 'reveal-in-file-explorer',
      label,
      onSelect: reveal,
    },
    {
      type: 'item',
      key: 'copy-path',
      label: t('contextMenu.copyPath'),
      onSelect: () => void copyStringWithFeedback(absolutePath),
    },
    {
      type: 'item',
      key: 'copy-relative-path',
      label: t('contextMenu.copyRelativePath'),
      disabled: projectPath === null,
      onSelect: () => void copyStringWithFeedback(toProjectRelativePath(filePath, projectPath)),
    },
    { type: 'divider', key: `file-divider-chat-start-${variant}` },
    {
      type: 'item',
      key: 'add-to-chat',
      label: t(isFolder ? 'contextMenu.addFolderToChat' : 'contextMenu.addFileToChat'),
      disabled: disableAddToChat,
      onSelect: () => addToChat(absolutePath),
    },
    ...(!isSyncable || projectId === null
      ? []
      : ([
          { type: 'divider', key: 'file-divider-sync' },
          {
            type: 'item',
            key: 'force-sync',
            label: t('contextMenu.forceSync'),
            // `projectId` is the one from the latest render, already known not to be null, since
            // the entry exists only then.
            onSelect: () => forceSync(projectId, filePath),
          },
        ] as const)),
  ];
}

/** Adds a file or folder to the question that is on view: that of the home, or else that of the chat. */
function addToChat(path: string): void {
  // The home counts as on view only if no panel is open and the right sidebar is minimized; with
  // either one otherwise, the path goes to the chat. The state is read at the press, not followed,
  // so the menu need not render again for it.
  const isHome = pageStore.get(hasNoPanelsAtom) && pageStore.get(rightSidebarStateAtom) === 'minimized';
  // Brings the chat into view first, so that the user sees where the path is added.
  if (!isHome) showChat();
  tagPaths([path], isHome ? composers.home : composers.chatWindow);
}
