import { composers } from '#renderer/features/composer/composer.ts';
import { showChat } from '#renderer/features/layout/layout.ts';

/** Shows the chat and focuses its input. Called after the view has switched to the conversation of a canvas. */
export function afterChatSwitch(): void {
  showChat();
  composers.chatWindow.requestFocus();
}
