import { accessSync, appendFileSync, constants, existsSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { makePrivateFolder } from '#main/core/paths/private-folder.ts';
import type { DiagnosticEvent, DiagnosticProcess } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { type DiagnosticInput, normalizeDiagnosticEvent } from '#shared/diagnostics/normalize.ts';
import { withoutSecrets } from '#shared/diagnostics/without-secrets.ts';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('DIAGNOSTICS');

export interface AnonymousFallbackLogOptions {
  /** Tried in this order. */
  directoryCandidates: readonly string[];
  maxBytes?: number;
  /** Includes the current file. */
  maxFiles?: number;
  consoleMirror?: boolean;
  now?: () => number;
}

const MIN_FILE_BYTES = 1024;
const CURRENT_FILE = 'anonymous-latest.txt';

/**
 * A rotating text file for important events that can't go to a user's log: those before the log opens and
 * those while nobody is signed in. Secrets are masked. Writing never throws.
 */
export class AnonymousFallbackLog {
  readonly #directoryCandidates: readonly string[];
  readonly #maxBytes: number;
  readonly #maxFiles: number;
  readonly #consoleMirror: boolean;
  readonly #now: () => number;
  #activeDirectory: string | undefined;
  #hasWarned = false;

  constructor({
    directoryCandidates,
    maxBytes = diagnosticsRuntimeLimits.anonymousFallbackMaxBytes,
    maxFiles = diagnosticsRuntimeLimits.anonymousFallbackMaxFiles,
    consoleMirror = true,
    now = Date.now,
  }: AnonymousFallbackLogOptions) {
    this.#directoryCandidates = directoryCandidates;
    this.#maxBytes = Math.max(maxBytes, MIN_FILE_BYTES);
    this.#maxFiles = Math.max(Math.trunc(maxFiles), 1);
    this.#consoleMirror = consoleMirror;
    this.#now = now;
  }

  write(
    input: DiagnosticInput,
    { defaultProcess = 'main' }: { defaultProcess?: DiagnosticProcess } = {},
  ): void {
    const { event } = normalizeDiagnosticEvent(input, { defaultProcess, now: this.#now });
    if (!event || !isImportantDiagnosticEvent(event)) return;
    const payload = withoutSecrets(event.payload);
    this.writeLine(`${JSON.stringify(toFallbackRecord(event, payload))}\n`);
    if (this.#consoleMirror) printToConsole(event, payload);
  }

  /** Undefined if no directory is writable. */
  getActiveFilePath(): string | undefined {
    const directory = this.ensureDirectory();
    return directory && join(directory, CURRENT_FILE);
  }

  writeLine(text: string): void {
    const directory = this.ensureDirectory();
    if (!directory) return;
    try {
      this.rotateIfNeeded(directory, Buffer.byteLength(text));
      appendFileSync(join(directory, CURRENT_FILE), text);
    } catch (error) {
      this.#activeDirectory = undefined;
      this.#warnOnce('anonymous fallback log write failed', describeFailure(error));
    }
  }

  ensureDirectory(): string | undefined {
    this.#activeDirectory ??= this.#directoryCandidates.find(isWritableDirectory);
    if (!this.#activeDirectory) {
      const candidateCount = this.#directoryCandidates.length;
      this.#warnOnce('anonymous fallback log directory is unavailable', { candidateCount });
    }
    return this.#activeDirectory;
  }

  /** Rotates the files if the line would exceed the size limit. */
  rotateIfNeeded(directory: string, lineBytes: number): void {
    const current = join(directory, CURRENT_FILE);
    const currentBytes = statSync(current, { throwIfNoEntry: false })?.size ?? 0;
    if (currentBytes + lineBytes <= this.#maxBytes) return;
    const files = [
      current,
      ...Array.from({ length: this.#maxFiles - 1 }, (_, i) => join(directory, `anonymous-${i + 1}.txt`)),
    ];
    for (const [index, file] of [...files.entries()].reverse()) {
      const older = files[index + 1];
      if (!older) rmSync(file, { force: true });
      else if (existsSync(file)) renameSync(file, older);
    }
  }

  #warnOnce(message: string, details: object): void {
    if (this.#hasWarned) return;
    this.#hasWarned = true;
    log.warn(message, details);
  }
}

export function createAnonymousFallbackLog(options: AnonymousFallbackLogOptions): AnonymousFallbackLog {
  return new AnonymousFallbackLog(options);
}

function isImportantDiagnosticEvent({ channel, level }: Pick<DiagnosticEvent, 'channel' | 'level'>): boolean {
  return (
    ['startup', 'auth', 'folder-open', 'diagnostic'].includes(channel) ||
    ['warn', 'error', 'fatal'].includes(level)
  );
}

function toFallbackRecord(event: DiagnosticEvent, payload: unknown) {
  return {
    ts: event.ts,
    tsIso: new Date(event.ts).toISOString(),
    level: event.level,
    channel: event.channel,
    process: event.process,
    module: event.module,
    event: event.event,
    message: event.message,
    operationId: event.operationId,
    fingerprint: event.fingerprint,
    payload,
    payloadBytes: event.payloadBytes,
    payloadTruncated: event.payloadTruncated,
    droppedCount: event.droppedCount,
  };
}

function printToConsole({ channel, level, module, event }: DiagnosticEvent, payload: unknown): void {
  const { info, warn, error } = areaLog(`DIAGNOSTICS:${channel}`);
  const print = level === 'fatal' || level === 'error' ? error : level === 'warn' ? warn : info;
  print(`${level} ${module}.${event}`, ...(payload === undefined ? [] : [payload]));
}

function isWritableDirectory(directory: string): boolean {
  try {
    makePrivateFolder(directory);
    accessSync(directory, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

function describeFailure(error: unknown): object {
  if (!(error instanceof Error)) return { errorMessage: inspect(error) };
  return { errorName: error.name, errorMessage: error.message };
}
