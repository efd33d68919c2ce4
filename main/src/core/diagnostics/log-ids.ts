/** An id that groups the log events of one operation. */
export function createOperationId(prefix: string): string {
  return createId(prefix, { now: Date.now(), randomDigits: 6 });
}

/** An id for one export of the log. */
export function createDiagnosticRunId(now: number): string {
  return createId('dr', { now, randomDigits: 8 });
}

function createId(prefix: string, { now, randomDigits }: { now: number; randomDigits: number }): string {
  const random = Array.from({ length: randomDigits }, () => Math.floor(Math.random() * 36).toString(36));
  return `${prefix}_${now.toString(36)}_${random.join('')}`;
}
