import { defineConfig } from '@playwright/test';
import { findChromium } from '#chromium-shell/browser/find-chromium.ts';
import { hasCodingPrograms } from '#scripts/lib/test-programs.ts';

export default defineConfig({
  testDir: '.',
  testMatch: '*.walk.ts',
  testIgnore: hasCodingPrograms()
    ? []
    : [
        'code.walk.ts',
        'code-model.walk.ts',
        'coding-agent.walk.ts',
        'coding-tasks.walk.ts',
        'hostile-repository.walk.ts',
      ],
  outputDir: '../out/walks',
  // Long enough for a slow machine with all its cores busy; a walk goes on as soon as it sees what it waits for.
  timeout: 600_000,
  expect: { timeout: 150_000 },
  fullyParallel: true,
  // Each walk runs an application and a browser of its own.
  workers: 4,
  // For links that lead out of the application: the person's own browser, from the path or Chrome's usual place.
  use: {
    channel: 'chrome',
    // Scroll bars take room from what they move, as on Windows.
    launchOptions: { executablePath: findChromium(), ignoreDefaultArgs: ['--hide-scrollbars'] },
  },
  forbidOnly: Boolean(process.env.CI),
});
