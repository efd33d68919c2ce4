import { basename } from 'node:path';
import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import { summarizeError } from '#shared/diagnostics/errors.ts';
import type { ClosedDays } from '../closed-days/closed-days.ts';
import type { DiagnosticsPlaces } from '../places.ts';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import { formatLocalDate } from '../store/local-date.ts';
import { type ClosedDb, listClosedDailyDbs, sqliteCompanions } from '../store/store-files.ts';
import type { LogServiceEvent } from '../writer/service-events.ts';
import { applyRetention } from './apply-retention.ts';
import { cleanupOldFiles, type TempCleanupTarget } from './old-files.ts';
import { removeStrayArtifacts } from './stray-artifacts.ts';

export interface MaintenanceOptions {
  places: DiagnosticsPlaces;
  closedDays: ClosedDays;
  tempCleanupTargets: readonly TempCleanupTarget[];
  now: () => number;
  logServiceEvent: LogServiceEvent;
  getOpenDay: () => { localDate?: string; dbPath?: string };
}

/** Cleans up the diagnostics directory and enforces its size limit. */
export class Maintenance {
  readonly #options: MaintenanceOptions;
  #run: Promise<void> | undefined;
  #isDisposed = false;

  constructor(options: MaintenanceOptions) {
    this.#options = options;
  }

  /** Cancels a run before its next store. */
  dispose(): void {
    this.#isDisposed = true;
  }

  /** Concurrent calls share one run. */
  runMaintenance(): Promise<void> {
    if (this.#isDisposed) return Promise.resolve();
    this.#run ??= this.#runAllSteps().finally(() => {
      this.#run = undefined;
    });
    return this.#run;
  }

  async runRetention(): Promise<void> {
    const { places, now, logServiceEvent } = this.#options;
    try {
      const protectedPaths = this.#protectedPaths();
      const result = await applyRetention({ ...places, now: now(), protectedPaths });
      const { retainedBytes, protectedBytes, removedPaths, failedPaths, degraded } = result;
      if (!degraded && failedPaths.length === 0) return;
      logServiceEvent('warn', 'retention_degraded', {
        retainedBytes,
        protectedBytes,
        removedCount: removedPaths.length,
        failedCount: failedPaths.length,
        capBytes: diagnosticsStorageLimits.directoryMaxBytes,
      });
    } catch (error) {
      logServiceEvent('warn', 'retention_failed', { error: summarizeError(error) });
    }
  }

  async #runAllSteps(): Promise<void> {
    const { places, closedDays, now, logServiceEvent } = this.#options;
    const startedAt = now();
    const steps: Record<string, unknown> = {};
    const step = async (name: string, work: () => unknown) => {
      try {
        const result = await work();
        if (result !== undefined) steps[name] = result;
      } catch (error) {
        steps[name] = { error: summarizeError(error) };
      }
      await yieldToEventLoop();
    };

    await step('strays', () =>
      removeStrayArtifacts({ ...places, protectedPaths: this.#protectedPaths(), now: now() }),
    );
    let closedDbs: ClosedDb[] = [];
    await step('closedDbCount', () => {
      closedDbs = listClosedDailyDbs(
        places.dbDir,
        this.#options.getOpenDay().localDate ?? formatLocalDate(now()),
      );
      return closedDbs.length;
    });
    for (const closed of closedDbs) {
      if (this.#isDisposed) return;
      await step(`closed:${basename(closed.dbPath)}`, () => closedDays.processClosedDb(closed));
    }
    await step('retention', () => this.runRetention());
    await step('temp', () => this.#cleanUpTempFiles());
    logServiceEvent('info', 'diagnostics_maintenance_finished', { durationMs: now() - startedAt, steps });
  }

  async #cleanUpTempFiles() {
    const results: { directory: string; removed: number }[] = [];
    for (const { directory, maxAgeMs, match } of this.#options.tempCleanupTargets) {
      const removed = await cleanupOldFiles(directory, { maxAgeMs, match, now: this.#options.now() });
      results.push({ directory, removed });
    }
    return results;
  }

  #protectedPaths(): string[] {
    const { dbPath } = this.#options.getOpenDay();
    const openStore = dbPath ? ['', ...sqliteCompanions].map((suffix) => dbPath + suffix) : [];
    return [...this.#options.closedDays.processingPaths(), ...openStore];
  }
}
