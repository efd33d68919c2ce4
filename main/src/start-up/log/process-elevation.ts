import { execFileSync } from 'node:child_process';
import { userInfo } from 'node:os';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { componentLog } from '../../core/diagnostics/component-log.ts';
import { type FsErrorSummary, summarizeFsError } from '../../core/diagnostics/fs-error.ts';

export interface ProcessElevation {
  platform: string;
  userInfoUsername: string | null;
  isElevated: boolean | null;
  integrityLevel: 'system' | 'high' | 'medium' | 'low' | 'unknown' | null;
  method: 'whoami_groups_integrity_sid' | 'unsupported_platform';
  error?: FsErrorSummary;
}

/** Mandatory integrity levels of Windows, highest first. */
const integritySids = [
  ['S-1-16-16384', 'system'],
  ['S-1-16-12288', 'high'],
  ['S-1-16-8192', 'medium'],
  ['S-1-16-4096', 'low'],
] as const;

/** Logs whether the application runs elevated. Windows then blocks drag and drop from other programs. */
export function logProcessElevation(): void {
  componentLog('startup', 'runtime').info('process_elevation_checked', checkProcessElevation());
}

export function checkProcessElevation(
  platform: NodeJS.Platform = process.platform,
  listGroups: () => string = runWhoami,
): ProcessElevation {
  const unknown = { platform, userInfoUsername: findUsername(), isElevated: null, integrityLevel: null };
  if (platform !== 'win32') return { ...unknown, method: 'unsupported_platform' };
  const method = 'whoami_groups_integrity_sid';
  try {
    const groups = listGroups();
    const integrityLevel = integritySids.find(([sid]) => groups.includes(sid))?.[1] ?? 'unknown';
    const isElevated = integrityLevel === 'high' || integrityLevel === 'system';
    return { ...unknown, isElevated, integrityLevel, method };
  } catch (error) {
    return { ...unknown, method, error: summarizeFsError(error) };
  }
}

function runWhoami(): string {
  return execFileSync('whoami', ['/groups', '/fo', 'csv', '/nh'], {
    encoding: 'utf8',
    timeout: diagnosticsRuntimeLimits.processElevationCheckTimeoutMs,
    windowsHide: true,
  });
}

function findUsername(): string | null {
  try {
    return userInfo().username;
  } catch {
    return null;
  }
}
