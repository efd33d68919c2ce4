import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

/** The conversation that a notification speaks of. */
export interface ConversationTarget {
  conversationId: string;
  projectId: number | null;
}

export interface ConversationNotification {
  title: string;
  body: string;
  /** Handed back unchanged when the user clicks the notification. */
  target: ConversationTarget;
  key?: NotificationKey;
}

/** The same in every window that tells of the same thing, so that it shows once. */
export type NotificationKey = string;

export const app = defineIpcContract('app', {
  openExternal: ipcMethod<(url: string) => void>(),
  openThirdPartyNotices: ipcMethod<() => void>(),
  downloadUrl: ipcMethod<(url: string) => void>(),
  copyImageFromUrl: ipcMethod<(url: string) => void>(),
  openInFinder: ipcMethod<(path: string) => boolean>(),
  openFolderPath: ipcMethod<(folderPath: string) => boolean>(),
  openFolderSelectDialog: ipcMethod<() => string | null>(),
  openNewFolderParentSelectDialog: ipcMethod<() => string | null>(),
  showNotification: ipcMethod<(title: string, body: string, key?: NotificationKey) => void>(),
  showConversationNotification: ipcMethod<(notification: ConversationNotification) => void>(),
  openTeamAdminWindow: ipcMethod<() => void>(),
  setShortcutOverride: ipcMethod<(scope: string | null) => void>(),
  setCloseActivePanelShortcutEnabled: ipcMethod<(enabled: boolean) => void>(),

  downloadFailed: ipcEvent<[]>(),
  toggleChatMode: ipcEvent<[]>(),
  shortcutOverrideCommand: ipcEvent<[scope: string, command: string]>(),
  closeActivePanelShortcut: ipcEvent<[]>(),
  conversationNotificationClick: ipcEvent<[target: ConversationTarget]>(),
});
