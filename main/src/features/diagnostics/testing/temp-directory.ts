import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

/** A directory that goes with the test. */
export function createTempDirectory(): string {
  const directory = mkdtempSync(join(tmpdir(), 'torvan-diagnostics-'));
  onTestFinished(() => rmSync(directory, { recursive: true, force: true }));
  return directory;
}
