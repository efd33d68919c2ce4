import { runStep, type StepResult } from './steps.ts';

/** Types, lint and architecture. */
export function runChecks(): Promise<StepResult[]> {
  return Promise.all([
    ...['.', 'renderer', 'e2e', 'chromium-shell'].map((folder) =>
      runStep(`types of ${folder === '.' ? 'the main process and services' : folder}`, ['tsc', '-p', folder]),
    ),
    runStep('lint and format', ['biome', 'ci', `--colors=${process.stdout.isTTY ? 'force' : 'off'}`, '.']),
    runStep('architecture', ['vitest', 'run', 'scripts/architecture.test.ts']),
  ]);
}
