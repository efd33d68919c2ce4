import { app, BrowserWindow, Notification, type WebContents } from 'electron';
import type { ConversationNotification } from '#shared/ipc/namespaces/app.ts';
import { diagnosticsLogger } from '../diagnostics/logger.ts';
import { createSender } from '../ipc/senders.ts';
import { focusWindow } from '../windows/focus-window.ts';

/** Notifications that lead back to a conversation of the page that asked for them. */
export class ConversationNotifications {
  /** A notification that nobody refers to may be collected while it is on screen, and its click with it. */
  readonly #shown = new Set<Notification>();

  show({ title, body, target }: ConversationNotification, page: WebContents): void {
    const notification = new Notification({ title, body });
    const forget = () => this.#shown.delete(notification);
    this.#shown.add(notification);
    notification.on('close', forget);
    notification.on('failed', (_event, error) => {
      forget();
      diagnosticsLogger.warn({
        channel: 'app',
        module: 'app-shell',
        event: 'conversation_notification_failed',
        fingerprint: 'notification.conversation_failed',
        payload: { error },
      });
    });
    notification.on('click', () => {
      forget();
      openConversation(page, target);
    });
    notification.show();
  }
}

function openConversation(page: WebContents, target: ConversationNotification['target']): void {
  const window = page.isDestroyed() ? null : BrowserWindow.fromWebContents(page);
  if (!window || window.isDestroyed()) return;
  window.show();
  if (process.platform === 'darwin') app.focus({ steal: true });
  focusWindow(window);
  createSender(window).app.conversationNotificationClick(target);
}
