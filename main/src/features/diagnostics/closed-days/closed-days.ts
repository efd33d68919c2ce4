import { basename } from 'node:path';
import { summarizeError } from '#shared/diagnostics/errors.ts';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import type { ClosedDb } from '../store/store-files.ts';
import type { LogServiceEvent } from '../writer/service-events.ts';
import {
  type ClosedDbOutcome,
  type ClosedDbProcessorOptions,
  createClosedDbProcessor,
} from './closed-db-processor.ts';

export interface ClosedDaysOptions extends ClosedDbProcessorOptions {
  logServiceEvent: LogServiceEvent;
}

/** Processes the stores of past days and logs the results. */
export class ClosedDays {
  readonly #processor: ReturnType<typeof createClosedDbProcessor>;
  readonly #logServiceEvent: LogServiceEvent;

  constructor({ logServiceEvent, ...options }: ClosedDaysOptions) {
    this.#processor = createClosedDbProcessor(options);
    this.#logServiceEvent = logServiceEvent;
  }

  async processClosedDb(closed: ClosedDb): Promise<void> {
    const { outcome, fileBytes, deleted } = await this.#processor.process(closed);
    const notice = describeOutcome(outcome);
    if (!notice) return;
    const { localDate, dbPath } = closed;
    const payload = { localDate, fileName: basename(dbPath), fileBytes, deleted, ...notice.payload };
    this.#logServiceEvent(notice.level, notice.event, payload);
  }

  processingPaths(): string[] {
    return this.#processor.processingPaths();
  }
}

function describeOutcome(outcome: ClosedDbOutcome) {
  switch (outcome.kind) {
    case 'exported':
    case 'skipped':
      return undefined;
    case 'summarized':
      return {
        level: 'warn',
        event: 'closed_db_oversized_summarized',
        payload: { summary: outcome.summary },
      } as const;
    case 'deletedAfterDone':
      return { level: 'info', event: 'closed_db_deleted_after_done', payload: {} } as const;
    case 'discarded':
      return { level: 'warn', event: 'closed_db_discarded', payload: { reason: outcome.reason } } as const;
    case 'failed': {
      const { attempts, error } = outcome;
      const maxAttempts = diagnosticsStorageLimits.closedDbMaxAttempts;
      const payload = { attempts, maxAttempts, error: summarizeError(error) };
      return { level: 'error', event: 'daily_export_failed', payload } as const;
    }
  }
}
