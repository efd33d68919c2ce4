import { composers } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { type QuickAction, selectedQuickActionAtom } from './quick-action.ts';
import { quickActionTemplateText } from './quick-action-template-text.ts';

/** Begins a question of the chat with the action's form. Answers whether it was not chosen already. */
export function selectQuickAction(action: QuickAction): boolean {
  if (pageStore.get(selectedQuickActionAtom)?.id === action.id) return false;
  composers.home.reset();
  composers.chatWindow.reset(quickActionTemplateText(action.id));
  pageStore.set(selectedQuickActionAtom, action);
  composers.chatWindow.requestFileTag();
  return true;
}

/** Leaves the action, and what was begun with it. */
export function clearQuickAction(): void {
  composers.chatWindow.reset();
  pageStore.set(selectedQuickActionAtom, null);
}
