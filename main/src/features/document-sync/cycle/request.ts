import type { RefreshRequest, ScopeGroupState } from '#shared/ipc/namespaces/doc-sync.ts';

/** Globs for the files of a project, relative to its folder. */
export interface FileFilter {
  include: readonly string[];
  exclude: readonly string[];
}

export interface SyncCycleRequest {
  /** Every valid file is submitted, not only those that changed. */
  forceSubmitAll: boolean;
  /** The submitted files are read again even if their hashes are known. */
  forceHash: boolean;
  requestSource?: string;
  refreshMode?: RefreshRequest['mode'];
  filter: FileFilter;
  scopeGroup: ScopeGroupState;
  supportedExtensions: readonly string[];
  /** Whether the settings have changed since the cycle was asked for. */
  shouldDiscardScanResult: () => boolean;
  /** Ends the cycle after the step that it is at. */
  signal?: AbortSignal;
}

export type CycleStartPayload = ReturnType<typeof buildCycleStartPayload>;

/** What a cycle was asked for, as its log event tells it. */
export function buildCycleStartPayload(projectId: number, basePath: string, request: SyncCycleRequest) {
  const { filter, scopeGroup, supportedExtensions } = request;
  return {
    projectId,
    basePath,
    forceSubmitAll: request.forceSubmitAll,
    forceHash: request.forceHash,
    refreshMode: request.refreshMode ?? null,
    requestSource: request.requestSource ?? null,
    includeCount: filter.include.length,
    excludeCount: filter.exclude.length,
    scopeGroupEnabled: scopeGroup.isEnabled,
    scopeGroupId: scopeGroup.activeGroupId,
    scopeFolderCount: scopeGroup.folders.length,
    supportedExtensionCount: supportedExtensions.length,
  };
}
