import type { IpcMainInvokeEvent, WebContents } from 'electron';
import { app } from '#shared/ipc/namespaces/app.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../ipc/bind-handlers.ts';
import type { ShortcutScopeManager } from '../shortcuts/scope-manager.ts';
import type { AppShellCommands } from './commands.ts';
import { copyImageFromUrl } from './copy-image-from-url.ts';
import { fetchImage, type ImageFetch } from './fetch-image.ts';

export function createAppHandlers(
  commands: AppShellCommands,
  shortcutScopeManager: Pick<ShortcutScopeManager, 'setScope' | 'setCloseActivePanelShortcutEnabled'>,
  images: {
    fetch: ImageFetch;
    /** Also gets the pictures of the service, which are the signed-in user's. */
    fetchSignedIn: ImageFetch;
  },
): IpcHandlerSet {
  return bindIpcHandlers(app, {
    openExternal: (_event, url) => commands.openExternal(url),
    openThirdPartyNotices: () => commands.openThirdPartyNotices(),
    downloadUrl: (event, url) => commands.downloadUrl(url, callingPage(event)),
    copyImageFromUrl: (_event, url) => copyImageFromUrl(url, images.fetchSignedIn),
    readImageFromUrl: async (_event, url) => (await fetchImage(url, images.fetch)).toString('base64'),
    openInFinder: (_event, itemPath) => commands.openInFinder(itemPath),
    openFolderPath: (_event, folderPath) => commands.openFolderPath(folderPath),
    openFolderSelectDialog: () => commands.openFolderSelectDialog(),
    openNewFolderParentSelectDialog: () => commands.openNewFolderParentSelectDialog(),
    showNotification: (_event, title, body, key) => commands.showNotification(title, body, key),
    showConversationNotification: (event, notification) =>
      commands.showConversationNotification(notification, callingPage(event)),
    openTeamAdminWindow: () => commands.openTeamAdminWindow(),
    setShortcutOverride: (event, scope) => {
      const page = callingPage(event);
      if (page) shortcutScopeManager.setScope(page, scope);
    },
    setCloseActivePanelShortcutEnabled: (event, enabled) => {
      const page = callingPage(event);
      if (page) shortcutScopeManager.setCloseActivePanelShortcutEnabled(page, enabled);
    },
  });
}

function callingPage({ sender }: IpcMainInvokeEvent): WebContents | null {
  return sender.isDestroyed() ? null : sender;
}
