import { AppError } from '#shared/errors/app-error.ts';

/** Why there was no connection, such as `ECONNREFUSED`. */
export function networkCodeOf(error: unknown): string | undefined {
  if (error instanceof AppError && typeof error.meta.networkCode === 'string') return error.meta.networkCode;
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined;
}
