import type { DiagnosticChannel } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { ComponentLog } from '../../../core/diagnostics/component-log.ts';
import { dedupeConsoleLogger } from '../../../core/diagnostics/dedupe-console-logger.ts';
import { docSyncLog } from './doc-sync-log.ts';
import { toEventSlug } from './values.ts';

export interface DocSyncDebugLogger {
  (tag: string | undefined, message: string, data?: unknown): void;
  /** For messages that repeat quickly. */
  batch(tag: string | undefined, message: string, debounceMs?: number): void;
}

interface DebugBatch {
  module: string;
  tag: string;
  startedAt: number;
  firstMessage: string;
  lastMessage: string;
  /** Repeats after the first message. */
  repeatCount: number;
  timer: NodeJS.Timeout;
}

const batches = new Map<string, DebugBatch>();

const channelsByModule: Readonly<Record<string, DiagnosticChannel>> = {
  'folder-scanner': 'perf',
  'file-hasher': 'perf',
  'file-uploader': 'upload',
  'upload-ticket': 'upload',
  'document-registry': 'network',
};
const loopTags: ReadonlySet<string | undefined> = new Set(['poll', 'drain', 'pick', 'enqueue', 'retry']);

/** Debug output of one component. The console shows messages without a tag and those with an enabled tag. */
export function createDocSyncDebugLogger(
  module: string,
  enabledTags: ReadonlySet<string> = new Set(),
): DocSyncDebugLogger {
  const areaOf = (tag?: string) => (tag ? `${module}:${tag}` : module);
  const isShown = (tag?: string) => !tag || enabledTags.has(tag);

  const log = (tag: string | undefined, message: string, data?: unknown) => {
    const channel = channelsByModule[module] ?? (loopTags.has(tag) ? 'loops' : 'document-sync');
    const event = `debug_${eventBaseOf(module, tag || 'general')}`;
    debugLogOf(module, channel)?.debug(event, { tag, data }, { message });
    if (isShown(tag)) areaLog(areaOf(tag)).info(message, ...(data === undefined ? [] : [data]));
  };
  const batch = (tag: string | undefined, message: string, debounceMs?: number) => {
    logDebugBatchSample(module, tag, message, debounceMs);
    if (isShown(tag)) dedupeConsoleLogger.log(`[${areaOf(tag)}]`, message, debounceMs);
  };
  return Object.assign(log, { batch });
}

/** Logs the first message of a burst at once, and the others as one summary after a quiet period. */
function logDebugBatchSample(
  module: string,
  tag: string | undefined,
  message: string,
  debounceMs: number = diagnosticsRuntimeLimits.documentSyncDebugBatchDefaultDebounceMs,
): void {
  const log = debugLogOf(module);
  if (!log) return;
  const label = tag || 'general';
  const key = `${module}:${label}`;
  const batch = batches.get(key);
  if (batch) {
    batch.lastMessage = message;
    batch.repeatCount++;
    clearTimeout(batch.timer);
    batch.timer = flushLater(key, debounceMs);
    return;
  }
  const event = `debug_${eventBaseOf(module, label)}_sample`;
  log.debug(event, { tag: label, debounceMs }, { message, sampled: true });
  batches.set(key, {
    module,
    tag: label,
    startedAt: Date.now(),
    firstMessage: message,
    lastMessage: message,
    repeatCount: 0,
    timer: flushLater(key, debounceMs),
  });
}

function flushDebugBatchSummary(key: string): void {
  const batch = batches.get(key);
  if (!batch) return;
  clearTimeout(batch.timer);
  batches.delete(key);
  const { module, tag, startedAt, firstMessage, lastMessage, repeatCount } = batch;
  if (repeatCount === 0) return;
  debugLogOf(module)?.debug(
    `debug_${eventBaseOf(module, tag)}_batch_summary`,
    { tag, durationMs: Date.now() - startedAt, firstMessage, lastMessage },
    { repeatCount: repeatCount + 1, droppedCount: repeatCount },
  );
}

/** Undefined unless all events of document sync are written: debug messages are too many for normal runs. */
function debugLogOf(module: string, channel: DiagnosticChannel = 'loops'): ComponentLog | undefined {
  return diagnosticsRuntimeLimits.documentSyncDiagnosticsEnabled ? docSyncLog(channel, module) : undefined;
}

function flushLater(key: string, delayMs: number): NodeJS.Timeout {
  return setTimeout(() => flushDebugBatchSummary(key), delayMs).unref();
}

function eventBaseOf(module: string, tag: string): string {
  return `${toEventSlug(module)}_${toEventSlug(tag)}`;
}
