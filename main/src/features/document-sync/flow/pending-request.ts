import type { RefreshRequest } from '#shared/ipc/namespaces/doc-sync.ts';

/** What the next cycle is asked for beyond what every cycle does. */
export interface PendingCycleRequest {
  forceSubmitAll: boolean;
  forceHash: boolean;
  source: string;
  refreshMode?: RefreshRequest['mode'];
  /** Looks at the whole folder also while nobody has chosen which part of it counts. */
  allowScopeGroupWaitScan?: boolean;
}

export function toCycleRequest({
  source = 'unknown',
  mode = 'submit_all',
}: RefreshRequest): PendingCycleRequest {
  return {
    forceSubmitAll: mode === 'submit_all',
    forceHash: false,
    source,
    refreshMode: mode,
    allowScopeGroupWaitScan: source === 'manual_button',
  };
}

/** One request that does what both ask; the later one names it. */
export function mergeRequests(
  earlier: PendingCycleRequest | undefined,
  later: PendingCycleRequest | undefined,
): PendingCycleRequest | undefined {
  if (!earlier || !later) return later ?? earlier;
  const forceSubmitAll = earlier.forceSubmitAll || later.forceSubmitAll;
  return {
    forceSubmitAll,
    forceHash: earlier.forceHash || later.forceHash,
    source: later.source,
    refreshMode: forceSubmitAll ? 'submit_all' : later.refreshMode,
    allowScopeGroupWaitScan: earlier.allowScopeGroupWaitScan || later.allowScopeGroupWaitScan,
  };
}
