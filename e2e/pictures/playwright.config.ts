import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { findChromium } from '#chromium-shell/browser/find-chromium.ts';

export default defineConfig({
  testDir: '.',
  testMatch: '*.pictures.ts',
  outputDir: '../../out/failed-pictures',
  // A busy machine takes its time; what is really missing is still found.
  timeout: 300_000,
  expect: { timeout: 120_000 },
  fullyParallel: true,
  workers: availableParallelism(),
  use: { launchOptions: { executablePath: findChromium() } },
});
