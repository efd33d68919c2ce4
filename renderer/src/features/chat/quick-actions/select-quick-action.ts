import { composers } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { type QuickAction, selectedQuickActionAtom } from './quick-action.ts';
import { quickActionTemplateText } from './quick-action-template-text.ts';

/** Selects an action and puts its form into the chat's question field. Returns false if it was already selected. */
export function selectQuickAction(action: QuickAction): boolean {
  if (pageStore.get(selectedQuickActionAtom)?.id === action.id) return false;
  composers.home.reset();
  composers.chatWindow.reset(quickActionTemplateText(action.id));
  pageStore.set(selectedQuickActionAtom, action);
  composers.chatWindow.requestFileTag();
  return true;
}

/** Clears the action and the question field. */
export function clearQuickAction(): void {
  composers.chatWindow.reset();
  pageStore.set(selectedQuickActionAtom, null);
}
