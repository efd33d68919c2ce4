import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app } from 'electron';

/** Directories for the anonymous log, in order of preference. */
export function getAnonymousFallbackDirectoryCandidates(baseDir?: string): string[] {
  const logsPath = findLogsPath();
  const parents = [
    baseDir,
    logsPath && join(logsPath, 'diagnostics'),
    join(tmpdir(), 'torvan-desktop-diagnostics'),
  ];
  return [...new Set(parents.flatMap((parent) => (parent ? [join(parent, 'fallback')] : [])))];
}

function findLogsPath(): string | undefined {
  try {
    return app.getPath('logs');
  } catch {
    return undefined;
  }
}
