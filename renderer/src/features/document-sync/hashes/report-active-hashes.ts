/*
 * Sends hash sets to the service and logs the start and the end or failure of each attempt. The
 * submitter decides when a set goes out and when it is repeated. Once a set is taken and still the
 * newest, the main process is asked to refresh the documents of its project.
 */
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { ActiveHashesRequest } from '#shared/service-api/documents.ts';
import { logSync, startWatch, warnSync } from '../sync-log.ts';
import { type ActiveHashSet, createActiveHashSubmitter } from './hash-set-submitter.ts';

const log = areaLog('DOC_SYNC_RENDERER');

/** Long enough for the hashes of 100,000 files on a slow line. */
const TIME_LIMIT_MS = 120_000;

/** Reports sets to the service, each with how long its hashes took to be known. */
export function createReporter(syncElapsedMs: () => number | null) {
  // The elapsed time is asked for at each attempt, so a retry logs a later figure than the first
  // try.
  const send = async ({ projectId, hashes }: ActiveHashSet) => {
    const activeHashCount = hashes.length;
    const watch = startWatch();
    logSync('renderer-sync', 'document_reconcile_started', {
      activeHashCount,
      alreadyInFlight: false,
      inFlightCount: 0,
      localSyncElapsedMs: syncElapsedMs(),
    });
    try {
      await submitActiveHashes(projectId, hashes);
    } catch (error) {
      const payload = { activeHashCount, durationMs: watch() };
      warnSync('renderer-sync', 'document_reconcile_failed', payload, error);
      // Has to be thrown on: the submitter takes a fulfilled promise for an accepted set and would
      // not try again.
      throw error;
    }
    logSync('renderer-sync', 'document_reconcile_finished', { activeHashCount, durationMs: watch() });
  };
  return createActiveHashSubmitter({ send, accepted: ({ projectId }) => void refetchDocuments(projectId) });
}

function submitActiveHashes(projectId: number, hashes: readonly string[]): Promise<unknown> {
  const body: ActiveHashesRequest = { md5_hashes: [...hashes] };
  return rendererApiClient.patch(`/v2/projects/${projectId}/documents`, body, {
    timeLimitMs: TIME_LIMIT_MS,
  });
}

/**
 * A failed refresh is only logged. The set stays taken, so nothing is sent again because of it.
 */
async function refetchDocuments(projectId: number): Promise<void> {
  const result = await window.torvan.docSync.requestDocumentRefresh(projectId);
  if (!result.ok) log.warn('문서 갱신 요청 실패', result.error);
}
