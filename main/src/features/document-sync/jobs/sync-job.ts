import { basename, join } from 'node:path';
import { diagnosticsRuntimeLimits as limits } from '#shared/diagnostics/limits.ts';
import { comparableName } from '#shared/documents/names.ts';
import { CONTENT_TYPE_BY_EXTENSION, UNKNOWN_CONTENT_TYPE } from '#shared/documents/types.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { JobStage } from '#shared/ipc/namespaces/doc-sync.ts';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import { untilAborted } from '../../../core/async/until-aborted.ts';
import { createDocSyncDebugLogger } from '../log/debug-logger.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { extensionOf, fileNameOf, sizeBucket } from '../log/values.ts';
import type { FileHashes, FolderScanEntry } from '../scanning/contract.ts';
import type { TicketRequest } from '../server/client.ts';
import type { DocumentRegistry } from '../server/registry.ts';
import { shouldUpload } from '../server/should-upload.ts';
import type { UploadTicketService } from '../server/tickets.ts';
import type { FileUploader } from '../upload/uploader.ts';
import { isAlreadyProcessed, isLocked, isTicketExpired, mapJobError } from './error-mapping.ts';
import type { CancelledJob, FailedJob, HashResult, PostponedJob, UploadJobResult } from './job-result.ts';

const log = docSyncLog('document-sync', 'sync-job');
const paceLog = docSyncLog('perf', 'sync-job');

const MAX_TICKET_RENEWALS = 2;

const debug = createDocSyncDebugLogger('sync-job');

export interface SyncJobNeeds {
  projectId: number;
  /** The project folder. */
  basePath: string;
  hashService: FileHashes;
  registry: Pick<DocumentRegistry, 'get'>;
  tickets: Pick<UploadTicketService, 'request'>;
  uploader: Pick<FileUploader, 'upload' | 'endPause'>;
}

export interface UploadJobOptions {
  signal: AbortSignal;
  onStage?(stage: JobStage): void;
}

/** The two steps that take one file to the service. Neither ever fails: what goes wrong is their result. */
export class DocumentSyncJob {
  readonly #needs: SyncJobNeeds;

  constructor(needs: SyncJobNeeds) {
    this.#needs = needs;
  }

  hash(
    entry: FolderScanEntry,
    { forceHash = false, signal }: { forceHash?: boolean; signal: AbortSignal },
  ): Promise<HashResult> {
    const { projectId, basePath, hashService } = this.#needs;
    return runStep({ phase: 'hash', projectId, entry, signal }, async () => {
      const calculate = () => hashService.calculate(basePath, entry, signal);
      const readAnew = () =>
        hashService.calculateForced(basePath, entry, signal).catch((error) => {
          // As long as another program locks an unchanged file, its known hash holds.
          if (isLocked(error)) return calculate();
          throw error;
        });
      const { hash } = forceHash ? await readAnew() : await calculate();
      return { tag: 'Hashed', path: entry.path, hash };
    });
  }

  upload(
    entry: FolderScanEntry,
    hash: string,
    { signal, onStage }: UploadJobOptions,
  ): Promise<UploadJobResult> {
    const { projectId, basePath, registry } = this.#needs;
    return runStep({ phase: 'upload', projectId, entry, signal }, async () => {
      const { path } = entry;
      if (!shouldUpload(hash, await registry.get())) return { tag: 'Skipped', path };
      const request = toTicketRequest(basePath, projectId, entry, hash);
      try {
        await this.#sendWithTicket(entry, request, { signal, onStage });
      } catch (error) {
        if (isAlreadyProcessed(error)) return { tag: 'Skipped', path };
        throw error;
      }
      // Refreshes the document list, so that the pages show the document as being processed.
      await registry.get();
      return { tag: 'Uploaded', path };
    });
  }

  /** Somebody asks for the file now, however often it has changed. */
  endPause(path: string): void {
    this.#needs.uploader.endPause(path);
  }

  async #sendWithTicket(
    entry: FolderScanEntry,
    request: TicketRequest,
    { signal, onStage }: UploadJobOptions,
  ): Promise<void> {
    const { basePath, tickets, uploader } = this.#needs;
    for (let renewals = 0; ; renewals++) {
      onStage?.('requesting_ticket');
      const ticket = await tickets.request(request, signal);
      onStage?.('uploading');
      try {
        return await uploader.upload(basePath, entry, ticket, signal);
      } catch (error) {
        if (!isTicketExpired(error) || renewals === MAX_TICKET_RENEWALS) throw error;
        debug('policy_expired_retry', `${renewals + 1}/${MAX_TICKET_RENEWALS} ${request.filename}`);
      }
    }
  }
}

function toTicketRequest(
  basePath: string,
  projectId: number,
  { path, mtimeMs }: FolderScanEntry,
  hash: string,
): TicketRequest {
  // macOS may keep names in another Unicode form than the one in which people search for them.
  const filePath = comparableName(join(basePath, path));
  return {
    filename: basename(filePath),
    contentType: CONTENT_TYPE_BY_EXTENSION[`.${extensionOf(path)}`] ?? UNKNOWN_CONTENT_TYPE,
    md5Hash: hash,
    lastModifiedAt: new Date(mtimeMs).toISOString(),
    projectId,
    filePath,
  };
}

interface Step {
  phase: 'hash' | 'upload';
  projectId: number;
  entry: FolderScanEntry;
  signal: AbortSignal;
}

async function runStep<Result extends HashResult | UploadJobResult>(
  step: Step,
  work: () => Promise<Result>,
): Promise<Result | PostponedJob | FailedJob | CancelledJob> {
  const { entry, signal } = step;
  const startedAt = performance.now();
  const finish = <Outcome extends HashResult | UploadJobResult>(result: Outcome): Outcome => {
    logResult(step, result, Math.round(performance.now() - startedAt));
    return result;
  };
  try {
    return finish(await untilAborted(work(), signal));
  } catch (error) {
    if (signal.aborted) return { tag: 'Cancelled' };
    if (!(error instanceof AppError)) errorConsoleLogger.error(error);
    return finish(mapJobError(entry.path, error));
  }
}

function logResult(
  { phase, projectId, entry }: Step,
  result: HashResult | UploadJobResult,
  durationMs: number,
) {
  debug.batch(`${phase}_${result.tag}`, fileNameOf(entry.path), 2000);
  const file = {
    fileName: fileNameOf(entry.path),
    extension: extensionOf(entry.path),
    sizeBucket: sizeBucket(entry.size),
  };
  const payload = { projectId, phase, ...file, result: result.tag, durationMs };
  if (result.tag === 'Failed') {
    const { errorKey, errorParams } = result;
    log.warn('sync_job_failed', { ...payload, errorKey, errorParams });
  } else if (result.tag === 'FileChanged') {
    log.warn('sync_job_file_changed', payload);
  } else if (phase === 'upload' && durationMs >= limits.documentSyncSlowJobMs) {
    const thresholdMs = limits.documentSyncSlowJobMs;
    paceLog.warn('sync_job_slow', { ...payload, thresholdMs });
  }
}
