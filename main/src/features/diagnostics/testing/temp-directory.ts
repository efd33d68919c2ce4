import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

/** A temporary directory that is deleted after the test. */
export function createTempDirectory(): string {
  const directory = mkdtempSync(join(tmpdir(), 'torvan-diagnostics-'));
  onTestFinished(() => rmSync(directory, { recursive: true, force: true }));
  return directory;
}
