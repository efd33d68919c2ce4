import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

/** The conversation that a notification belongs to. */
export interface ConversationTarget {
  conversationId: string;
  projectId: number | null;
}

export interface ConversationNotification {
  title: string;
  body: string;
  /** Returned unchanged when the user clicks the notification. */
  target: ConversationTarget;
  key?: NotificationKey;
}

/** Identifies the notification across windows, so that it is shown only once. */
export type NotificationKey = string;

export type DownloadEnd = 'completed' | 'cancelled' | 'interrupted' | 'diskFull';

export const app = defineIpcContract('app', {
  openExternal: ipcMethod<(url: string) => void>(),
  openThirdPartyNotices: ipcMethod<() => void>(),
  downloadUrl: ipcMethod<(url: string) => void>(),
  copyImageFromUrl: ipcMethod<(url: string) => void>(),
  /** Returns its bytes, in base64: pages load nothing from the web themselves. */
  readImageFromUrl: ipcMethod<(url: string) => string>(),
  openInFinder: ipcMethod<(path: string) => boolean>(),
  openFolderPath: ipcMethod<(folderPath: string) => boolean>(),
  openFolderSelectDialog: ipcMethod<() => string | null>(),
  openNewFolderParentSelectDialog: ipcMethod<() => string | null>(),
  showNotification: ipcMethod<(title: string, body: string, key?: NotificationKey) => void>(),
  showConversationNotification: ipcMethod<(notification: ConversationNotification) => void>(),
  openTeamAdminWindow: ipcMethod<() => void>(),
  setShortcutOverride: ipcMethod<(scope: string | null) => void>(),
  setCloseActivePanelShortcutEnabled: ipcMethod<(enabled: boolean) => void>(),

  /** The server has answered; its user chooses where the file goes. */
  downloadBegun: ipcEvent<[url: string]>(),
  downloadEnded: ipcEvent<[url: string, end: DownloadEnd]>(),
  toggleChatMode: ipcEvent<[]>(),
  shortcutOverrideCommand: ipcEvent<[scope: string, command: string]>(),
  closeActivePanelShortcut: ipcEvent<[]>(),
  conversationNotificationClick: ipcEvent<[target: ConversationTarget]>(),
});
