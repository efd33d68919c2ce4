export type ErrorCodePart = string | number;
export type ErrorCode = ErrorCodePart | readonly (ErrorCodePart | readonly ErrorCodePart[])[];

export interface AppErrorFields {
  code?: ErrorCode | null;
  message?: string | null;
  stack?: string;
  cause?: unknown;
  [field: string]: unknown;
}

/**
 * The common error type: a code path that names area and failure, a message, and additional context in
 * `meta`.
 */
export class AppError extends Error {
  readonly code: ErrorCode | undefined;
  readonly meta: Record<string, unknown>;

  constructor(fields: AppErrorFields = {}) {
    const { code, message, stack, cause, ...meta } = fields;
    super(message ?? '', cause === undefined ? undefined : { cause });
    this.name = 'AppError';
    this.code = code ?? undefined;
    this.meta = meta;
    if (stack !== undefined) this.stack = stack;
    else captureStack(this, new.target);
  }

  /** Converts any thrown value to an `AppError`; returns an existing one unchanged. */
  static from(value: unknown): AppError {
    return toAppError(value, AppError.from);
  }

  /** Returns a new error with additional context; the original one is not changed. */
  static wrap(context: AppErrorFields, value: unknown): AppError {
    const inner = toAppError(value, AppError.wrap);
    const { code, message, stack: _stack, cause: _cause, ...meta } = context;
    const contextParts = codePartsOf(code);
    return new AppError({
      ...inner.meta,
      ...meta,
      code: contextParts.length > 0 ? [...contextParts, ...codePartsOf(inner.code)] : inner.code,
      message:
        message === undefined || message === null
          ? inner.message
          : [message, inner.message].filter((text) => text !== '').join('\n'),
      stack: inner.stack,
      cause: inner.cause,
    });
  }
}

/** The parts of a code path; nested lists are flattened by one level. */
export function codePartsOf(code: ErrorCode | null | undefined): ErrorCodePart[] {
  if (code === undefined || code === null) return [];
  return Array.isArray(code) ? (code.flat() as ErrorCodePart[]) : [code as ErrorCodePart];
}

export function errorKeyOf(error: AppError): string {
  return codePartsOf(error.code).join(':') || error.message.trim() || 'unknown';
}

type Boundary = (...args: never[]) => unknown;

function toAppError(value: unknown, boundary: Boundary): AppError {
  if (value instanceof AppError) return value;
  const error = normalizeError(value, boundary);
  return new AppError({ message: error.message, stack: error.stack, cause: error.cause });
}

function normalizeError(value: unknown, boundary: Boundary): Error {
  if (value instanceof Error) return value;
  const error = new Error(String(value));
  captureStack(error, boundary);
  return error;
}

/** Omits the frames of the conversion from the stack trace, if the engine supports it. */
function captureStack(error: Error, boundary: unknown): void {
  (Error as { captureStackTrace?: (target: Error, boundary: unknown) => void }).captureStackTrace?.(
    error,
    boundary,
  );
}
