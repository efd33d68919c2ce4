import { composers } from '#renderer/features/composer/composer.ts';
import { tagPaths } from '#renderer/features/composer/tag-paths.ts';
import { rightSidebarStateAtom, showChat } from '#renderer/features/layout/layout.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Adds a file or folder to the question that is on view: that of the home, or else that of the chat. */
export function addToChat(path: string): void {
  const isHome = pageStore.get(hasNoPanelsAtom) && pageStore.get(rightSidebarStateAtom) === 'minimized';
  if (!isHome) showChat();
  tagPaths([path], isHome ? composers.home : composers.chatWindow);
}
