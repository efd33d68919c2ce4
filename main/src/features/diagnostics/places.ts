import { join } from 'node:path';

export interface DiagnosticsPlaces {
  baseDir: string;
  /** One store a day. */
  dbDir: string;
  /** One directory a bundle, below the kind of its upload. */
  exportRoot: string;
}

export function diagnosticsPlaces(baseDir: string): DiagnosticsPlaces {
  return { baseDir, dbDir: join(baseDir, 'db'), exportRoot: join(baseDir, 'exports') };
}
