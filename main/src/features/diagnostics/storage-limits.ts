const MIB = 1024 * 1024;

/** Disk usage of the logs, and limits for processing large ones. */
export const diagnosticsStorageLimits = {
  eventKindPerMinute: 60,
  eventKindTrackedMax: 1000,
  rendererDuplicateFingerprintMax: 500,
  dailyDbMaxBytes: 100 * MIB,
  dailyDbSummaryReserveBytes: MIB,
  dailyDbWalMaxBytes: 8 * MIB,
  directoryMaxBytes: 300 * MIB,
  closedDbExportMaxBytes: 120 * MIB,
  oversizedDbSummaryTimeBudgetMs: 30_000,
  oversizedDbSummaryChunkRows: 20_000,
  oversizedDbSummaryTopKinds: 20,
  manualExportMaxRawBytes: 100 * MIB,
  uploadFileMaxBytes: 64 * MIB,
  closedDbMaxAttempts: 2,
  startupMaintenanceDelayMs: 30_000,
  partialExportGraceMs: 10 * 60_000,
  computerUseTempMaxAgeMs: 60 * 60_000,
} as const;
