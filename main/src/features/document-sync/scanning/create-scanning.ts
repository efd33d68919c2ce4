import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { Feature } from '../../../core/feature.ts';
import type { DocumentFolders } from './contract.ts';
import { FollowedFolder } from './followed-folder.ts';
import { HashCacheSummary } from './hash/cache-summary.ts';
import { HasherRuntimeMonitor } from './hash/monitor/runtime-monitor.ts';
import { NativeHasher } from './hash/native-hasher.ts';
import { NativeHasherPool } from './hash/threads/hasher-pool.ts';
import { validateGlobPattern } from './listing/globs.ts';
import { countSupportedFiles } from './scan/count-supported-files.ts';
import { FolderScanner } from './scan/scanner.ts';
import { validateScanEntries } from './scan/validate.ts';

export interface ScanningOptions {
  settings: Pick<BuildSettings, 'hashMode' | 'hashAlgorithmVersion'>;
  maxHashThreads?: number;
}

/** Finds the documents of folders, what has changed in them and the hashes of their content. */
export function createScanning({ settings, maxHashThreads }: ScanningOptions) {
  const pool = new NativeHasherPool({ ...settings, maxWorkers: maxHashThreads });
  const scanner = new FolderScanner();
  const parts = {
    ...settings,
    scanner,
    hasher: new NativeHasher(pool, new HasherRuntimeMonitor(pool)),
    cacheSummary: new HashCacheSummary(),
  };
  const documentFolders: DocumentFolders = {
    open: (place) => new FollowedFolder(parts, place),
    list: async (...folder) => validateScanEntries((await scanner.scan(...folder)).entries),
    countSupportedFiles,
    validateGlobPattern,
  };
  return { services: { documentFolders }, dispose: () => pool.close() } satisfies Feature;
}
