import type { RefreshRequest } from '#shared/ipc/namespaces/doc-sync.ts';

/** Options of the next cycle. */
export interface PendingCycleRequest {
  forceSubmitAll: boolean;
  forceHash: boolean;
  source: string;
  refreshMode?: RefreshRequest['mode'];
  /** Scans the whole folder even if group mode is on and no group is chosen. */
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

/** Combines two requests; the later one gives the source. */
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
