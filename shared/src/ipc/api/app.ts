export interface ConversationNotification {
  title: string;
  body: string;
  /** Handed back unchanged when the user clicks the notification. */
  target: Record<string, unknown>;
}

export interface AppMethods {
  openExternal(url: string): void;
  openThirdPartyNotices(): void;
  downloadUrl(url: string): void;
  copyImageFromUrl(url: string): void;
  openInFinder(path: string): boolean;
  openFolderPath(folderPath: string): boolean;
  openFolderSelectDialog(): string | null;
  openNewFolderParentSelectDialog(): string | null;
  showNotification(title: string, body: string): void;
  showConversationNotification(notification: ConversationNotification): void;
  openTeamAdminWindow(): void;
  setShortcutOverride(scope: string | null): void;
  setCloseActivePanelShortcutEnabled(enabled: boolean): void;
}

export interface AppEvents {
  toggleChatMode: [];
  shortcutOverrideCommand: [scope: string, command: string];
  closeActivePanelShortcut: [];
  conversationNotificationClick: [target: Record<string, unknown>];
}
