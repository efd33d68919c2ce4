import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import type { DocumentStatus } from '#shared/service-api/documents.ts';
import type { RegisteredDocument } from './client.ts';

const MAX_SAMPLES = diagnosticsRuntimeLimits.documentSyncDocumentStatusSampleMaxCount;

/**
 * A list of documents as the log keeps it: how many stand where, and what has moved since the previous one.
 */
export function summarizeDocuments(
  documents: readonly RegisteredDocument[],
  previous: readonly RegisteredDocument[] | undefined,
) {
  const byStatus = Map.groupBy(documents, ({ status }) => status);
  const statuses = summarizeGroups(byStatus, ({ documentId, status }) => ({ documentId, status }));
  const transitions = summarizeGroups(groupTransitions(documents, previous), (transition) => transition);
  return {
    documentCount: documents.length,
    hasProcessing: byStatus.has('PROCESSING'),
    hasPendingWork: byStatus.has('PROCESSING') || byStatus.has('PENDING'),
    statusCounts: statuses.counts,
    statusSamples: statuses.samples,
    statusSamplesTruncated: statuses.truncated,
    statusTransitions: transitions.counts,
    statusTransitionSamples: transitions.samples,
    statusTransitionSamplesTruncated: transitions.truncated,
  };
}

function groupTransitions(
  documents: readonly RegisteredDocument[],
  previous: readonly RegisteredDocument[] = [],
) {
  // Most lists only have new documents at the end, so positions are compared before an index is built.
  let statusById: Map<number, DocumentStatus> | undefined;
  const formerStatus = (documentId: number, position: number) => {
    const other = previous[position];
    if (!other || other.documentId === documentId) return other?.status;
    statusById ??= new Map(previous.map((document) => [document.documentId, document.status]));
    return statusById.get(documentId);
  };
  const transitions = documents.flatMap(({ documentId, status }, position) => {
    const from = formerStatus(documentId, position);
    return from === undefined || from === status ? [] : [{ documentId, status, from, to: status }];
  });
  return Map.groupBy(transitions, ({ from, to }) => `${from}->${to}`);
}

function summarizeGroups<Item>(groups: ReadonlyMap<string, Item[]>, toSample: (item: Item) => object) {
  const derive = <Value>(toValue: (items: Item[]) => Value): Record<string, Value> =>
    Object.fromEntries([...groups].map(([key, items]) => [key, toValue(items)]));
  return {
    counts: derive((items) => items.length),
    samples: derive((items) => items.slice(0, MAX_SAMPLES).map(toSample)),
    truncated: derive((items) => items.length > MAX_SAMPLES),
  };
}
