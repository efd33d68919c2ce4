import { afterAll, beforeAll, vi } from 'vitest';
import { Display } from './display.ts';
import { withBrowser } from './with-browser.ts';

/** Lets a test file open windows where a person could see them; answers with the display once that stands. */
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
