import { afterAll, beforeAll, vi } from 'vitest';
import { Display } from './display.ts';
import { withBrowser } from './with-browser.ts';

/** Opens the windows of a test file on an X display; answers the display once it is ready. */
export function withDisplay(isAvailable: boolean): () => Display {
  withBrowser();
  let display: Display | undefined;

  beforeAll(async () => {
    if (!isAvailable) return;
    display = await Display.start();
    vi.stubEnv('DISPLAY', display.name);
    vi.stubEnv('TORVAN_HEADLESS', '');
  });

  afterAll(() => {
    display?.stop();
    vi.unstubAllEnvs();
  });

  return () => display as Display;
}
