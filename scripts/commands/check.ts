import { runChecks } from '../lib/checks.ts';

const results = await runChecks();
process.exitCode = results.every(Boolean) ? 0 : 1;
