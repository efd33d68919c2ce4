/*
 * Turns the summary of the window just closed, and the one before it, into the next file target.
 * Failures and retries come first and halve the target; slower uploads without more throughput
 * cost one file; it grows by one when no obstacle is left. No state is kept here, so the caller
 * has to pass the previous summary in.
 */
import type { UploadWindowSummary } from './transfer-window.ts';

const QUEUE_PRESSURE_MS = 100;
/** Shorter delays come and go by themselves. */
const MIN_REGRESSION_MS = 250;

export interface TargetLimits {
  minFiles: number;
  maxFiles: number;
  /** The share of waiting from which on uploads count as held up. */
  queueShareToIncrease: number;
  activeUtilizationToIncrease: number;
  /** How much more must get through to count as better. */
  improvementRatio: number;
  latencyRegressionRatio: number;
}

export interface TargetDecision {
  decision: 'increase' | 'decrease' | 'hold';
  to: number;
  reasons: string[];
}

/** How many files may be under way at once, after what the last windows have shown. */
export function decideNextTarget(
  target: number,
  current: UploadWindowSummary,
  previous: UploadWindowSummary | null,
  limits: TargetLimits,
): TargetDecision {
  // At the lower bound nothing can be taken away: a failure at a target of 1 gives `hold`, still
  // with `failure_seen` as its reason.
  const lower = (to: number, reason: string): TargetDecision => {
    const bounded = Math.max(limits.minFiles, to);
    return { decision: bounded < target ? 'decrease' : 'hold', to: bounded, reasons: [reason] };
  };
  if (current.failed > 0) return lower(Math.floor(target / 2), 'failure_seen');
  if (current.retryCount > 0) return lower(Math.floor(target / 2), 'retry_seen');

  const regressed = hasLatencyRegressed(current, previous, limits);
  if (regressed && !hasThroughputImproved(current, previous, limits))
    return lower(target - 1, 'latency_regressed_without_throughput_gain');

  // Gathers every obstacle, not just the first, for the report. `latency_regressed` can appear
  // here only when throughput rose enough to avoid the decrease above.
  const obstacles = [
    !isQueueUnderPressure(current, limits) && 'no_queue_pressure',
    current.activeUtilization < limits.activeUtilizationToIncrease && 'active_under_target',
    target >= limits.maxFiles && 'at_max_files',
    regressed && 'latency_regressed',
  ].filter((reason) => reason !== false);
  if (obstacles.length > 0) return { decision: 'hold', to: target, reasons: obstacles };
  return { decision: 'increase', to: target + 1, reasons: ['queue_pressure_with_full_utilization'] };
}

function hasLatencyRegressed(
  { uploadP95Ms }: UploadWindowSummary,
  previous: UploadWindowSummary | null,
  { latencyRegressionRatio }: TargetLimits,
): boolean {
  if (!previous || previous.uploadP95Ms <= 0) return false;
  // Both tests must hold. With a ratio of 0.5, a previous 400 ms has to become 650 ms: 600 is
  // passed sooner, but the rise must also reach 250 ms.
  return (
    uploadP95Ms > previous.uploadP95Ms * (1 + latencyRegressionRatio) &&
    uploadP95Ms - previous.uploadP95Ms >= MIN_REGRESSION_MS
  );
}

function hasThroughputImproved(
  { filesPerSec, mbps }: UploadWindowSummary,
  previous: UploadWindowSummary | null,
  { improvementRatio }: TargetLimits,
): boolean {
  if (!previous) return true;
  const factor = 1 + improvementRatio;
  // Either rate will do, since a change in file sizes can raise one and lower the other.
  return filesPerSec >= previous.filesPerSec * factor || mbps >= previous.mbps * factor;
}

function isQueueUnderPressure(
  { queueShare, queueP95Ms, queuedSamples }: UploadWindowSummary,
  { queueShareToIncrease }: TargetLimits,
): boolean {
  return queueShare >= queueShareToIncrease || queueP95Ms >= QUEUE_PRESSURE_MS || queuedSamples > 0;
}
