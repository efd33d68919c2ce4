import { composers } from '#renderer/features/page-values/composer.ts';
import { rightSidebarStateAtom, showChat } from '#renderer/features/page-values/layout.ts';
import { pageStore } from '#renderer/features/page-values/page-store.ts';
import { hasNoPanelsAtom } from '#renderer/features/page-values/panels.ts';
import { tagPaths } from '#renderer/features/page-values/tag-paths.ts';

/** Adds a file or folder to the question that is on view: that of the home, or else that of the chat. */
export function addToChat(path: string): void {
  const isHome = pageStore.get(hasNoPanelsAtom) && pageStore.get(rightSidebarStateAtom) === 'minimized';
  if (!isHome) showChat();
  tagPaths([path], isHome ? composers.home : composers.chatWindow);
}
