/*
 * Judges answers of the storage by status code and by the error document in the body, and network
 * errors by their code. The body is searched for a few elements by pattern, without an XML parser,
 * and the checks for retries and expired policies build on what was found.
 */
import { networkCodeOf } from '../../../core/net/network-code.ts';

/** What object storage says about a refusal, as far as it says it. */
export interface StorageErrorDocument {
  code?: string;
  message?: string;
  requestId?: string;
  hostId?: string;
}

export const INSUFFICIENT_STORAGE = 507;
/** What arrived is not the content whose hash was announced. */
export const WRONG_HASH = 'BadDigest';
const RETRYABLE_STORAGE_CODES: readonly unknown[] = [
  'RequestTimeout',
  'SlowDown',
  'InternalError',
  'ServiceUnavailable',
  'ExpiredToken',
];
const RETRYABLE_NETWORK_CODES: readonly unknown[] = ['ECONNRESET', 'ETIMEDOUT', 'EAI_AGAIN'];

/** Null stands for no answer. */
export function isSuccess(statusCode: number | null): boolean {
  return statusCode !== null && statusCode >= 200 && statusCode < 300;
}

export function classifyStorageError(errorBody: string | undefined): StorageErrorDocument | undefined {
  if (!errorBody) return undefined;
  const found = {
    code: textOfElement(errorBody, 'Code'),
    message: textOfElement(errorBody, 'Message'),
    requestId: textOfElement(errorBody, 'RequestId') ?? textOfElement(errorBody, 'RequestID'),
    hostId: textOfElement(errorBody, 'HostId'),
  };
  // Elements not found are left out, and a body with none of them gives undefined, like an empty
  // body.
  const present = Object.entries(found).filter(([, text]) => text !== undefined);
  return present.length > 0 ? Object.fromEntries(present) : undefined;
}

export function isRetryableStorageFailure(statusCode: number, errorBody: string | undefined): boolean {
  // Must come first, as 507 would otherwise pass the test for 500 and above.
  if (statusCode === INSUFFICIENT_STORAGE) return false;
  // Below 500 the code in the body decides: a 403 with `ExpiredToken` is retried, a 403 with
  // `AccessDenied` is not.
  return statusCode >= 500 || RETRYABLE_STORAGE_CODES.includes(classifyStorageError(errorBody)?.code);
}

/** Whether the ticket has expired, so that a new one is needed. */
export function isPolicyExpired(statusCode: number, errorBody: string | undefined): boolean {
  const { code, message } = classifyStorageError(errorBody) ?? {};
  return statusCode === 403 && code === 'AccessDenied' && !!message?.includes('Policy expired');
}

export function isRetryableNetworkCode(error: unknown): boolean {
  return RETRYABLE_NETWORK_CODES.includes(networkCodeOf(error));
}

function textOfElement(xml: string, name: string): string | undefined {
  // Takes the first match. An empty element counts as missing, and entities such as `&amp;` stay
  // as they are.
  return new RegExp(`<${name}>([^<]+)</${name}>`).exec(xml)?.[1];
}
