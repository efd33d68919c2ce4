import { AppError, codePartsOf, errorKeyOf } from '../errors/app-error.ts';
import { formatCauseChain } from '../errors/describe-error.ts';

/** Prints errors to the console, and each kind only a limited number of times. */
export class ErrorConsoleLogger {
  readonly #maxPerKey: number;
  readonly #counts = new Map<string, number>();

  constructor({ maxPerKey = 10 }: { maxPerKey?: number } = {}) {
    this.#maxPerKey = maxPerKey;
  }

  shouldSkip(key: string): boolean {
    const count = this.#counts.get(key) ?? 0;
    if (count >= this.#maxPerKey) return true;
    this.#counts.set(key, count + 1);
    return false;
  }

  formatForConsole(error: AppError): string {
    const codeParts = codePartsOf(error.code);
    const { code: _code, message: _message, stack: _stack, ...meta } = error.meta;
    const causes = formatCauseChain(error.cause);
    return [
      codeParts.length > 0 && `[${codeParts.join(':')}]`,
      error.message,
      Object.keys(meta).length > 0 && toJson(meta),
      causes && `\n${causes}`,
      error.stack && `\n${error.stack}`,
    ]
      .filter(Boolean)
      .join(' ');
  }

  error(value: unknown): void {
    this.#print(value, console.error);
  }

  warn(value: unknown): void {
    this.#print(value, console.warn);
  }

  #print(value: unknown, print: (text: string) => void): void {
    const error = AppError.from(value);
    if (!this.shouldSkip(errorKeyOf(error))) print(this.formatForConsole(error));
  }
}

export const errorConsoleLogger = new ErrorConsoleLogger();

/** `meta` may contain values that JSON can't represent. */
function toJson(meta: Record<string, unknown>): string {
  const path: object[] = [];
  return JSON.stringify(meta, function (this: unknown, _key, value: unknown) {
    if (typeof value === 'bigint') return `${value}`;
    if (typeof value !== 'object' || value === null) return value;
    while (path.length > 0 && path.at(-1) !== this) path.pop();
    if (path.includes(value)) return '[circular]';
    path.push(value);
    return value;
  });
}
