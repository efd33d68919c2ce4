import { BrowserWindow, Notification, type WebContents } from 'electron';
import { expect, test, vi } from 'vitest';
import { ConversationNotifications } from './conversation-notifications.ts';

const target = { conversationId: 'c', projectId: 1 };

function showFor(page: WebContents): Notification {
  const show = vi.spyOn(Notification.prototype, 'show').mockImplementation(() => {});
  new ConversationNotifications().show({ title: 'Done', body: 'Report', target }, page);
  return show.mock.contexts[0] as Notification;
}

test('a click brings the asking window up and tells its page where to go', () => {
  const sent: unknown[][] = [];
  const page = {
    isDestroyed: () => false,
    isLoadingMainFrame: () => false,
    send: (...args: unknown[]) => sent.push(args),
  } as unknown as WebContents;
  const window = {
    webContents: page,
    isDestroyed: () => false,
    isMinimized: () => true,
    restore: vi.fn(),
    show: vi.fn(),
    focus: vi.fn(),
  };
  vi.spyOn(BrowserWindow, 'fromWebContents').mockReturnValue(window as never);
  showFor(page).emit('click');
  expect(sent).toEqual([['app:conversationNotificationClick', target]]);
  expect(window.restore).toHaveBeenCalled();
  expect(window.focus).toHaveBeenCalled();
});

test('a click after the window has closed does nothing', () => {
  const fromWebContents = vi.spyOn(BrowserWindow, 'fromWebContents');
  showFor({ isDestroyed: () => true } as WebContents).emit('click');
  expect(fromWebContents).not.toHaveBeenCalled();
});
