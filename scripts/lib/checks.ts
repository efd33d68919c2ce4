import { runStep } from './steps.ts';

/** Types, lint and architecture; answers which of them hold. */
export function runChecks(): Promise<boolean[]> {
  return Promise.all([
    ...['.', 'renderer', 'e2e', 'chromium-shell'].map((folder) =>
      runStep(`types of ${folder === '.' ? 'the main process and services' : folder}`, ['tsc', '-p', folder]),
    ),
    runStep('lint and format', [
      'biome',
      'ci',
      '--error-on-warnings',
      `--colors=${process.stdout.isTTY ? 'force' : 'off'}`,
      '.',
    ]),
    runStep('architecture', ['vitest', 'run', 'scripts/architecture.test.ts']),
  ]);
}
