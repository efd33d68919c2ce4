const KIB = 1024;
const MIB = 1024 * KIB;

/** An id that groups the log events of one operation. */
export function createDocSyncTraceId(kind: string, projectId?: number): string {
  const project = projectId === undefined ? 'global' : `project_${projectId}`;
  const random = Array.from({ length: 6 }, () => Math.floor(Math.random() * 36).toString(36)).join('');
  return ['docsync', toEventSlug(kind), project, Date.now().toString(36), random].join('_');
}

export function toEventSlug(text: string): string {
  return (
    text
      .replace(/[^a-z0-9]+/gi, '_')
      .replace(/^_|_$/g, '')
      .toLowerCase() || 'unknown'
  );
}

export function fileNameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1) || path;
}

/** Lower case without the dot; empty for names without an extension, such as ".env" or "draft.". */
export function extensionOf(path: string): string {
  const name = fileNameOf(path);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
}

export function sizeBucket(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return 'unknown';
  if (bytes < KIB) return '<1KB';
  if (bytes < MIB) return '<1MB';
  if (bytes < 10 * MIB) return '<10MB';
  return bytes < 100 * MIB ? '<100MB' : '>=100MB';
}

export function roundTo(value: number, digits = 1): number {
  if (!Number.isFinite(value)) return 0;
  const factor = 10 ** digits;
  return Math.round(value * factor) / factor;
}
