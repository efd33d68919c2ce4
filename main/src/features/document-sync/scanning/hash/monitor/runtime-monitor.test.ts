/*
 * Checks that a monitor which isn't logged leaves the pool's thread limit alone.
 */
import { expect, test, vi } from 'vitest';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { diagnosticsLogger } from '../../../../../core/diagnostics/logger.ts';
import { NativeHasherPool } from '../threads/hasher-pool.ts';
import { HasherRuntimeMonitor } from './runtime-monitor.ts';

const switches = diagnosticsRuntimeLimits as { documentSyncHashSummaryDiagnosticsEnabled: boolean };

test.each([true, false])('steers the threads only while it is logged: %s', (isLogged) => {
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation(() => {});
  vi.spyOn(switches, 'documentSyncHashSummaryDiagnosticsEnabled', 'get').mockReturnValue(isLogged);
  const pool = new NativeHasherPool({ hashMode: 'md5' });
  const setMaxWorkers = vi.spyOn(pool, 'setResourceMaxWorkers');
  const monitor = new HasherRuntimeMonitor(pool);
  // The only file ends at once, which closes the busy period and takes a snapshot without waiting
  // for the interval. That snapshot sets the limit, hence exactly one call.
  monitor.fail(monitor.begin('a.pdf', 1), new Error('no thread'));
  expect(setMaxWorkers).toHaveBeenCalledTimes(isLogged ? 1 : 0);
});
