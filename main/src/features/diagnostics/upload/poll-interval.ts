import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';

/** Beyond this a timer fires at once. */
const MAX_TIMER_MS = 2 ** 31 - 1;

/** How often to ask for collections; anything but a positive number means the usual. */
export function readPollInterval(environment: NodeJS.ProcessEnv = process.env): number {
  const interval = Number(environment.DIAGNOSTIC_LOG_POLL_INTERVAL_MS);
  return interval > 0 ? Math.min(interval, MAX_TIMER_MS) : diagnosticsRuntimeLimits.collectionPollIntervalMs;
}
