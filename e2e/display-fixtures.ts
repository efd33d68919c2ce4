import { Display } from '#chromium-shell/testing/display.ts';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { test as base } from './fixtures.ts';

export { expect } from './fixtures.ts';

/** On a display, so that questions are typed as people type them. */
export const test = base.extend<{ display: Display }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
  display: async ({}, use) => {
    test.skip(!hasDisplayPrograms(), 'It takes Xvfb, openbox and xdotool.');
    const display = await Display.start();
    await use(display);
    display.stop();
  },
  environment: async ({ display }, use) => use({ DISPLAY: display.name, TORVAN_HEADLESS: '' }),
});
