import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import { canListProcesses, hasCodingPrograms } from './scripts/lib/test-programs.ts';

const electronStandIn = fileURLToPath(new URL('./chromium-shell/electron.ts', import.meta.url));

const tests = '{shared,main,renderer,service,chromium-shell,scripts,e2e}/**/*.test.{ts,tsx}';
const processTests = '**/*.process.test.ts';

/** Tests for Windows also run in Wine, where everything takes several times longer. */
const SLOWNESS = process.platform === 'win32' ? 3 : 1;

/** On a slow machine with all its cores busy. */
const TIME_LIMIT_MS = 120_000 * SLOWNESS;

/** What starts processes gets more of it, and no more of them than the cores carry. */
const PROCESS_TIME_LIMIT_MS = 300_000 * SLOWNESS;

export default defineConfig({
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: [tests],
          exclude: [processTests],
          sequence: { groupOrder: 0 },
          testTimeout: TIME_LIMIT_MS,
          hookTimeout: TIME_LIMIT_MS,
          expect: { poll: { timeout: TIME_LIMIT_MS / 2 } },
        },
      },
      {
        extends: true,
        test: {
          name: 'process',
          include: [processTests],
          exclude: [
            '**/node_modules/**',
            '**/dist/**',
            ...(canListProcesses() ? [] : ['main/src/core/processes/**']),
            ...(hasCodingPrograms() ? [] : ['main/src/features/code/**']),
          ],
          sequence: { groupOrder: 1 },
          maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
          testTimeout: PROCESS_TIME_LIMIT_MS,
          hookTimeout: PROCESS_TIME_LIMIT_MS,
          expect: { poll: { timeout: PROCESS_TIME_LIMIT_MS / 2 } },
        },
      },
    ],
    // What the application logs is of interest only where a test fails.
    silent: 'passed-only',
    restoreMocks: true,
    setupFiles: ['scripts/lib/patient-waiting.ts'],
    // Style sheets are empty in tests, except the one whose values are tested.
    css: { include: [/tokens\.css/] },
  },
  resolve: { alias: { electron: electronStandIn } },
});
