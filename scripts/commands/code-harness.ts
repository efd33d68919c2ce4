import { ensureCodeHarness } from '../lib/code-harness.ts';

console.log(ensureCodeHarness());
