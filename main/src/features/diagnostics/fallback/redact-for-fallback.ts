import { isSecretKey, REDACTED, redactUrlSecrets } from '#shared/diagnostics/redact.ts';

const MAX_DEPTH = 6;
const MAX_LIST_LENGTH = 50;

/** A payload as it may stand in a plain text file: without secrets, and of limited depth. */
export function redactForFallback(value: unknown, depth = 0): unknown {
  if (depth > MAX_DEPTH) return '[max-depth]';
  if (typeof value === 'string') return redactUrlSecrets(value);
  if (value === null || value === undefined || typeof value === 'number' || typeof value === 'boolean')
    return value;
  if (Array.isArray(value))
    return value.slice(0, MAX_LIST_LENGTH).map((item) => redactForFallback(item, depth + 1));
  if (typeof value !== 'object') return String(value);
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [
      key,
      isSecretKey(key, field) ? REDACTED : redactForFallback(field, depth + 1),
    ]),
  );
}
