import { basename } from 'node:path';
import type { ExportBundle } from '../export/export-bundle.ts';
import { openDailyLogDb } from '../store/daily-log-db.ts';
import type { ClosedDb } from '../store/store-files.ts';
import type { UserContext } from '../upload/backend.ts';
import type { BundleUploader } from '../upload/bundle-uploader.ts';
import type { LogServiceEvent } from '../writer/service-events.ts';

export interface ClosedDayExportOptions {
  exportBundle: ExportBundle;
  uploader: BundleUploader;
  logServiceEvent: LogServiceEvent;
  resolveUserContext: () => Promise<UserContext | undefined>;
}

/** Exports a day and makes the first attempt to upload it; without a user the bundle stays here. */
export async function exportClosedDailyDb(
  { dbPath, localDate }: ClosedDb,
  { exportBundle, uploader, logServiceEvent, resolveUserContext }: ClosedDayExportOptions,
): Promise<void> {
  const context = await resolveUserContext();
  logServiceEvent('info', 'daily_exporting', { localDate, fileName: basename(dbPath) });
  // A sudden end may have left it without its table, or with everything still in the journal.
  openDailyLogDb({ dbPath }).close();
  const bundle = await exportBundle({
    dbPath,
    uploadKind: 'daily',
    exportReason: 'daily-rollover',
    userId: context?.userId ?? 'unknown',
    localDate,
    // The store goes after this, so everything in it is exported: also what was stamped outside its day,
    // shortly before midnight or in another time zone.
    describedRange: localDayRange(localDate),
  });
  await uploader.uploadBundle(bundle, { uploadKind: 'daily', context, attempt: 1 });
}

function localDayRange(localDate: string): { fromTs: number; toTs: number } {
  return { fromTs: Date.parse(`${localDate}T00:00:00`), toTs: Date.parse(`${localDate}T23:59:59.999`) };
}
