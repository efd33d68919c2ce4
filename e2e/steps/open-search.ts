import type { Locator } from '@playwright/test';

/** Presses Ctrl+F on an element, and answers whether the very next key would go into the search, however soon it comes. */
export function opensSearchAtOnce(element: Locator): Promise<boolean> {
  return element.evaluate(async (target) => {
    target.closest<HTMLElement>('[tabindex]')?.focus();
    const keys = { code: 'KeyF', ctrlKey: true, bubbles: true, cancelable: true };
    target.dispatchEvent(new KeyboardEvent('keydown', keys));
    await Promise.resolve();
    return Boolean(window.parent.document.activeElement?.closest('search'));
  });
}
