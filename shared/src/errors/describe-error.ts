/**
 * Describes thrown values as short text, also when they are not errors. `formatCauseChain` follows
 * the `cause` links and describes each step with `describeError`.
 */
const SYSTEM_FIELDS = ['code', 'errno', 'syscall'] as const;
const MAX_CAUSES = 3;

/** One line for any thrown value. */
export function describeError(value: unknown): string {
  if (value instanceof Error) {
    const details = printableFields(value, SYSTEM_FIELDS).join(', ');
    return [value.name, value.message, details && `(${details})`].filter(Boolean).join(' ');
  }
  if (typeof value === 'object' && value !== null) {
    // Plain objects have no reliable name or message, so these are listed like the other fields.
    const fields = printableFields(value, ['name', 'message', ...SYSTEM_FIELDS]);
    return fields.length > 0 ? fields.join(' ') : Object.prototype.toString.call(value);
  }
  return String(value);
}

/** The message of any thrown value. */
export function messageOf(value: unknown): string {
  return value instanceof Error ? value.message : String(value);
}

/** One line per cause, at most three. */
export function formatCauseChain(cause: unknown): string | undefined {
  if (cause === undefined || cause === null) return undefined;
  const lines: string[] = [];
  let current: unknown = cause;
  // The limit also ends a chain whose causes form a cycle.
  while (current !== undefined && current !== null && lines.length < MAX_CAUSES) {
    const label = lines.length === 0 ? 'cause' : `cause.${lines.length}`;
    lines.push(`${label}: ${describeError(current)}`);
    // A cause that is a string or number is still printed, but ends the chain.
    current = typeof current === 'object' ? (current as { cause?: unknown }).cause : undefined;
  }
  return lines.join('\n');
}

function printableFields(value: object, names: readonly string[]): string[] {
  return names.flatMap((name) => {
    const field = (value as Record<string, unknown>)[name];
    // Other types are left out, for example the list that an `AppError` may have as `code`.
    return typeof field === 'string' || typeof field === 'number' ? [`${name}=${field}`] : [];
  });
}
