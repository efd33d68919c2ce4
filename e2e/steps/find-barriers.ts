import type { Page } from '@playwright/test';
import axe from 'axe-core';

const options = {
  runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'],
  rules: {
    tabindex: { enabled: true },
    // The browser leads the keyboard to them by itself.
    'scrollable-region-focusable': { enabled: false },
    // A select is called by what it is for, and its choice is read out after that.
    'label-content-name-mismatch': { enabled: false },
  },
};

/** What a page lacks for people who hear it, work it by keyboard or need contrast: one line each. */
export async function findBarriers(page: Page): Promise<string[]> {
  await page.evaluate(axe.source);
  return page.evaluate(async (runOptions) => {
    // Colours on their way to others are no colours to judge.
    const movements = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1);
    await Promise.allSettled(movements.map(({ finished }) => finished));
    const { violations } = await (window as unknown as { axe: typeof axe }).axe.run(document, runOptions);
    return violations.flatMap(({ id, nodes }) =>
      nodes.map(({ html, any, all }) => {
        const reason = [...any, ...all].map(({ message }) => message).join('; ');
        return `${id}: ${html.slice(0, 200)} (${reason})`;
      }),
    );
  }, options);
}
