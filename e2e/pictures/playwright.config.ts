import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { findChromium } from '#chromium-shell/browser/find-chromium.ts';

export default defineConfig({
  testDir: '.',
  testMatch: '*.pictures.ts',
  outputDir: '../../out/failed-pictures',
  timeout: 60_000,
  expect: { timeout: 10_000 },
  fullyParallel: true,
  workers: availableParallelism(),
  use: { launchOptions: { executablePath: findChromium() } },
});
