import { join } from 'node:path';

export interface DiagnosticsPlaces {
  baseDir: string;
  /** One database file per day. */
  dbDir: string;
  /** One directory per bundle, in subdirectories for each kind of upload. */
  exportRoot: string;
}

export function diagnosticsPlaces(baseDir: string): DiagnosticsPlaces {
  return { baseDir, dbDir: join(baseDir, 'db'), exportRoot: join(baseDir, 'exports') };
}
