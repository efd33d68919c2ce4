import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import { createGzip } from 'node:zlib';
import type { EventFilter } from '../store/event-filter.ts';
import type { LogDbReader } from '../store/log-db-reader.ts';
import type { LogRow } from '../store/log-row.ts';

const PIECE_CHARS = 256 * 1024;
const RECORDS_BETWEEN_YIELDS = 2000;

export interface EventsFile {
  bytes: number;
  sha256: string;
  eventCount: number;
  maxRowId: number | undefined;
  firstTs: number | undefined;
  lastTs: number | undefined;
  channels: string[];
}

/** Streams the matching events into a compressed JSON-lines file, without loading all of them into memory. */
export async function writeEventsFile(
  path: string,
  reader: LogDbReader,
  filter: EventFilter,
): Promise<EventsFile> {
  const content = new ExportedContent();
  const digest = createHash('sha256');
  let bytes = 0;
  const meter = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      bytes += chunk.length;
      digest.update(chunk);
      done(null, chunk);
    },
  });
  await pipeline(
    content.lines(reader, filter),
    createGzip(),
    meter,
    createWriteStream(path, { flush: true }),
  );
  return { bytes, sha256: digest.digest('hex'), ...content.summarize() };
}

class ExportedContent {
  #eventCount = 0;
  #maxRowId: number | undefined;
  #firstTs: number | undefined;
  #lastTs: number | undefined;
  readonly #channels = new Set<string>();

  async *lines(reader: LogDbReader, filter: EventFilter): AsyncGenerator<string> {
    let piece = '';
    for (const row of reader.iterateEvents(filter)) {
      piece += `${this.#eventCount === 0 ? '' : '\n'}${JSON.stringify(toExportRecord(row))}`;
      this.#eventCount++;
      this.#maxRowId = Math.max(this.#maxRowId ?? 0, row.id);
      this.#firstTs ??= row.ts;
      this.#lastTs = row.ts;
      this.#channels.add(row.channel);
      if (piece.length >= PIECE_CHARS) {
        yield piece;
        piece = '';
      }
      if (this.#eventCount % RECORDS_BETWEEN_YIELDS === 0) await yieldToEventLoop();
    }
    yield piece;
  }

  summarize() {
    return {
      eventCount: this.#eventCount,
      maxRowId: this.#maxRowId,
      firstTs: this.#firstTs,
      lastTs: this.#lastTs,
      channels: [...this.#channels].sort(),
    };
  }
}

/** Converts a stored event to a line of a bundle. */
function toExportRecord(row: LogRow) {
  return {
    schemaVersion: row.schema_version,
    ts: row.ts,
    tsIso: new Date(row.ts).toISOString(),
    level: row.level,
    channel: row.channel,
    process: row.process,
    platform: row.platform ?? undefined,
    module: row.module,
    event: row.event,
    message: row.message ?? undefined,
    operationId: row.operation_id ?? undefined,
    fingerprint: row.fingerprint ?? undefined,
    repeatCount: row.repeat_count ?? undefined,
    sampled: toFlag(row.sampled),
    payload: row.payload_json ? parsePayload(row.payload_json) : undefined,
    payloadBytes: row.payload_bytes ?? undefined,
    payloadTruncated: toFlag(row.payload_truncated),
    droppedCount: row.dropped_count ?? undefined,
  };
}

function toFlag(value: number | null): boolean | undefined {
  return value === null ? undefined : value !== 0;
}

function parsePayload(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return { diagnosticPayloadParseFailed: true };
  }
}
