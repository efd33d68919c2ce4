import { AppError } from '#shared/errors/app-error.ts';

export interface SerializedError {
  name?: string;
  message: string;
  [field: string]: unknown;
}

/** An error as a plain record, which survives the way out of a worker and into the log. */
export function serializeError(value: unknown): SerializedError {
  if (!(value instanceof Error)) return { message: String(value), value };
  const { name, message, stack } = value;
  const cause = value.cause instanceof Error ? serializeError(value.cause) : value.cause;
  if (value instanceof AppError) return { name, message, code: value.code, meta: value.meta, cause, stack };
  return { name, message, cause, stack };
}
