import type { TicketOptions } from './server/tickets.ts';
import type { UploadOptions } from './upload/uploader.ts';

const KIB = 1024;
const BYTES_PER_UNIT: Readonly<Record<string, number>> = { b: 1, kb: KIB, mb: KIB ** 2, gb: KIB ** 3 };
const MAX_RUN_ID_LENGTH = 120;
const PREFIX = 'TORVAN_DOC_SYNC_';

export interface DocSyncEnvOverrides {
  /** Identifies a benchmark run in the logs. */
  runId: string | null;
  upload: Partial<UploadOptions>;
  ticket: Partial<TicketOptions>;
  /** What was set and could not be used. */
  invalid: { name: string; value: string; reason: string }[];
}

class InvalidValue extends Error {}

/** Upload settings from environment variables; the others keep their defaults. */
export function readDocSyncEnvOverrides(env: NodeJS.ProcessEnv = process.env): DocSyncEnvOverrides {
  const invalid: DocSyncEnvOverrides['invalid'] = [];
  const read = <Field extends string>(field: Field, suffix: string, parse: (text: string) => number) => {
    const name = PREFIX + suffix;
    const value = env[name];
    if (!value?.trim()) return {};
    try {
      return { [field]: parse(value) } as Record<Field, number>;
    } catch (error) {
      if (!(error instanceof InvalidValue)) throw error;
      invalid.push({ name, value, reason: error.message });
      return {};
    }
  };
  return {
    runId: env[`${PREFIX}BENCH_RUN_ID`]?.trim().slice(0, MAX_RUN_ID_LENGTH) || null,
    upload: {
      ...read('initialConcurrentUploads', 'UPLOAD_INITIAL_FILES', wholeNumberFrom(1)),
      ...read('maxConcurrentUploads', 'UPLOAD_MAX_FILES', wholeNumberFrom(1)),
      ...read('maxBytesInFlight', 'UPLOAD_MAX_BYTES_IN_FLIGHT', parseByteSize),
      ...read('adaptiveWindowMs', 'UPLOAD_WINDOW_MS', wholeNumberFrom(250)),
      ...read('adaptiveMinSamples', 'UPLOAD_MIN_SAMPLES', wholeNumberFrom(1)),
    },
    ticket: {
      ...read('batchSize', 'TICKET_BATCH_SIZE', wholeNumberFrom(1)),
      ...read('qps', 'TICKET_QPS', wholeNumberFrom(1)),
      ...read('intervalMs', 'TICKET_INTERVAL_MS', wholeNumberFrom(1)),
      ...read('maxWaitMs', 'TICKET_MAX_WAIT_MS', wholeNumberFrom(1)),
      ...read('maxConcurrency', 'TICKET_MAX_CONCURRENCY', wholeNumberFrom(1)),
    },
    invalid,
  };
}

function wholeNumberFrom(min: number): (text: string) => number {
  return (text) => {
    const value = Number(text);
    if (!Number.isInteger(value) || value < min) throw new InvalidValue(`${min} 이상의 정수 필요`);
    return value;
  };
}

function parseByteSize(text: string): number {
  const [, amount, unit = 'b'] = /^(\d+(?:\.\d+)?)\s*(b|kb|mb|gb)?$/i.exec(text.trim()) ?? [];
  if (amount === undefined) throw new InvalidValue('bytes, KB, MB, GB 형식 필요');
  const bytes = Math.floor(Number(amount) * (BYTES_PER_UNIT[unit.toLowerCase()] ?? 1));
  if (bytes < 1) throw new InvalidValue('1 byte 이상 필요');
  return bytes;
}
