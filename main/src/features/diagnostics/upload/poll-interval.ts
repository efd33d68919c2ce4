import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { MAX_TIMER_MS } from '../../../core/async/pause.ts';

/** The polling interval from the environment; invalid values give the default. */
export function readPollInterval(environment: NodeJS.ProcessEnv = process.env): number {
  const interval = Number(environment.DIAGNOSTIC_LOG_POLL_INTERVAL_MS);
  return interval > 0 ? Math.min(interval, MAX_TIMER_MS) : diagnosticsRuntimeLimits.collectionPollIntervalMs;
}
