import { composers } from '#renderer/features/page-values/composer.ts';
import { showChat } from '#renderer/features/page-values/layout.ts';

/** To be called when the view went to a canvas's conversation: the user goes on there. */
export function afterChatSwitch(): void {
  showChat();
  composers.chatWindow.requestFocus();
}
