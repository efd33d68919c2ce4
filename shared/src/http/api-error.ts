/*
 * Represents a refused request as an error. `fromResponse` reads the body, adds attached data and
 * calls the constructor, which passes everything to `AppError` and also keeps the main values as
 * fields. The text, JSON and console forms are all built from these fields.
 */
import { AppError } from '../errors/app-error.ts';

export interface APIErrorOptions {
  url?: string;
  method?: string;
  requestId?: string;
  cause?: unknown;
}

export interface APIErrorFromResponseOptions extends APIErrorOptions {
  /** Added to the details of the error. */
  attach?: unknown;
}

/** An answer with another status than 2xx. `details` is its body. */
export class APIError extends AppError {
  readonly status: number;
  readonly details: unknown;
  readonly url: string | undefined;
  readonly method: string | undefined;
  readonly requestId: string | undefined;

  constructor(status: number, statusText: string, details?: unknown, options: APIErrorOptions = {}) {
    // Status, details and request also end up in `meta`, where translated texts find their
    // placeholders. The code gives keys such as `API:HTTP:404`.
    super({
      ...options,
      code: ['API', 'HTTP', status],
      message: `[${status}] ${statusText}`,
      status,
      details,
    });
    // Must follow `super`, which sets the name to `AppError`.
    this.name = 'APIError';
    this.status = status;
    this.details = details;
    this.url = options.url;
    this.method = options.method;
    this.requestId = options.requestId;
  }

  static async fromResponse(
    response: Response,
    options: APIErrorFromResponseOptions = {},
  ): Promise<APIError> {
    const { attach, ...context } = options;
    const body = await readBody(response);
    const details = attach === undefined ? body : attachTo(body, attach);
    return new APIError(response.status, response.statusText, details, context);
  }

  get data(): unknown {
    return this.details;
  }

  override toString(): string {
    const request = [this.method, this.url].filter(Boolean).join(' ');
    return `APIError ${request} -> status=${this.status}; message=${this.#messageWithoutStatus()}`;
  }

  toJSON(): Record<string, unknown> {
    // Stack and cause are not part of the output.
    const { name, status, url, method, requestId, details } = this;
    return { name, status, message: this.#messageWithoutStatus(), url, method, requestId, details };
  }

  /** Custom output for `console.log` in Node.js. */
  [Symbol.for('nodejs.util.inspect.custom')](): Record<string, unknown> {
    return this.toJSON();
  }

  #messageWithoutStatus(): string {
    // `[404] Not Found` becomes `Not Found`, because the status is shown separately.
    return this.message.replace(/^\[\d+\]\s*/, '');
  }
}

async function readBody(response: Response): Promise<unknown> {
  // A body that can't be read counts as empty, so that the status is still reported instead of a
  // read error.
  const text = await response.text().catch(() => '');
  if (text === '') return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

function attachTo(body: unknown, attach: unknown): unknown {
  // Attached fields win over those of the body. If either value is a list, text or missing, both
  // are kept side by side.
  return isRecord(body) && isRecord(attach) ? { ...body, ...attach } : { body, attach };
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
