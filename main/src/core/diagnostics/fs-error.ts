/** A system error as a log payload, without its stack. */
export interface FsErrorSummary {
  name?: string;
  message: string;
  /** Only text codes such as "ENOENT". */
  code?: string;
}

export function summarizeFsError(error: unknown): FsErrorSummary {
  if (!(error instanceof Error)) return { message: String(error) };
  const { name, message } = error;
  return 'code' in error && typeof error.code === 'string'
    ? { name, message, code: error.code }
    : { name, message };
}
