import type { IpcMainInvokeEvent, WebContents } from 'electron';
import { bindIpcHandlers, type IpcHandlerSet } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { MainIpcHandlers } from '../ipc/handler-registry.ts';
import type { ShortcutScopeManager } from '../shortcuts/scope-manager.ts';
import type { AppShellCommands } from './commands.ts';
import { copyImageFromUrl } from './copy-image-from-url.ts';

export function createAppHandlers(
  commands: AppShellCommands,
  shortcutScopeManager: Pick<ShortcutScopeManager, 'setScope' | 'setCloseActivePanelShortcutEnabled'>,
): IpcHandlerSet {
  const handlers: MainIpcHandlers<'app'> = {
    openExternal: (url) => commands.openExternal(url),
    openThirdPartyNotices: () => commands.openThirdPartyNotices(),
    downloadUrl: (url, event) => commands.downloadUrl(url, callingPage(event)),
    copyImageFromUrl: (url) => copyImageFromUrl(url),
    openInFinder: (itemPath) => commands.openInFinder(itemPath),
    openFolderPath: (folderPath) => commands.openFolderPath(folderPath),
    openFolderSelectDialog: () => commands.openFolderSelectDialog(),
    openNewFolderParentSelectDialog: () => commands.openNewFolderParentSelectDialog(),
    showNotification: (title, body) => commands.showNotification(title, body),
    showConversationNotification: (notification, event) =>
      commands.showConversationNotification(notification, callingPage(event)),
    openTeamAdminWindow: () => commands.openTeamAdminWindow(),
    setShortcutOverride: (scope, event) => {
      const page = callingPage(event);
      if (page) shortcutScopeManager.setScope(page, scope);
    },
    setCloseActivePanelShortcutEnabled: (enabled, event) => {
      const page = callingPage(event);
      if (page) shortcutScopeManager.setCloseActivePanelShortcutEnabled(page, enabled);
    },
  };
  return bindIpcHandlers(ipcContractRegistry.app, handlers);
}

function callingPage({ sender }: IpcMainInvokeEvent): WebContents | null {
  return sender.isDestroyed() ? null : sender;
}
