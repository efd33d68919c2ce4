import { diagnosticsRuntimeLimits as limits } from '#shared/diagnostics/limits.ts';
import { isSecretKey, REDACTED, redactUrlSecrets } from '#shared/diagnostics/redact.ts';

/** What a console call said, in a form that can be stored: bounded, and without secrets. */
export function summarizeConsoleArguments(args: readonly unknown[]): {
  message: string;
  arguments: unknown[];
} {
  const kept = args.slice(0, limits.consoleBridgeMaxArgs).map((value) => serializeConsoleValue(value, 0, []));
  const message = kept.map(textOf).join(' ').slice(0, limits.consoleBridgeStringPreviewMaxChars);
  const omitted = args.length - kept.length;
  if (omitted === 0) return { message, arguments: kept };
  return {
    message: `${message} ... (+${omitted} args)`,
    arguments: [...kept, { kind: 'omitted', count: omitted }],
  };
}

/** `path` holds the records around the value, so that only a true cycle is cut. */
export function serializeConsoleValue(value: unknown, depth: number, path: readonly object[]): unknown {
  switch (typeof value) {
    case 'string':
      return previewOf(value);
    case 'bigint':
      return `${value}n`;
    case 'symbol':
      return String(value);
    case 'function':
      return `[Function ${value.name || 'anonymous'}]`;
    case 'object':
      return value === null ? null : serializeObject(value, depth, path);
    default:
      return value;
  }
}

function serializeObject(value: object, depth: number, path: readonly object[]): unknown {
  if (value instanceof Error) return serializeError(value);
  if (path.includes(value)) return '[circular]';
  if (depth >= limits.consoleBridgeObjectDepth) return '[max-depth]';
  const inside = [...path, value];
  if (Array.isArray(value)) {
    return value
      .slice(0, limits.consoleBridgeMaxArgs)
      .map((item) => serializeConsoleValue(item, depth + 1, inside));
  }
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [
      key,
      isSecretKey(key, field) ? REDACTED : serializeConsoleValue(field, depth + 1, inside),
    ]),
  );
}

function serializeError(error: Error) {
  return {
    kind: 'error',
    name: error.name,
    message: previewOf(error.message),
    stackPreview: error.stack?.slice(0, limits.errorStackPreviewMaxChars),
  };
}

function previewOf(text: string): string {
  return redactUrlSecrets(text.slice(0, limits.consoleBridgeStringPreviewMaxChars));
}

function textOf(value: unknown): string {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value);
}
