import { isSecretKey, REDACTED, redactUrlSecrets } from './redact.ts';

const MAX_LIST_LENGTH = 50;

/**
 * Masks secrets and limits the depth of a value, before it leaves the application or is written to a text
 * file.
 */
export function withoutSecrets(value: unknown, depthLeft = 6): unknown {
  if (depthLeft < 0) return '[max-depth]';
  if (typeof value === 'string') return redactUrlSecrets(value);
  if (value === null || value === undefined || typeof value === 'number' || typeof value === 'boolean')
    return value;
  if (Array.isArray(value))
    return value.slice(0, MAX_LIST_LENGTH).map((item) => withoutSecrets(item, depthLeft - 1));
  if (typeof value !== 'object') return String(value);
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [
      key,
      isSecretKey(key, field) ? REDACTED : withoutSecrets(field, depthLeft - 1),
    ]),
  );
}
