import { composers } from '#renderer/features/composer/composer.ts';
import { showChat } from '#renderer/features/layout/layout.ts';

/** To be called when the view went to a canvas's conversation: the user goes on there. */
export function afterChatSwitch(): void {
  showChat();
  composers.chatWindow.requestFocus();
}
