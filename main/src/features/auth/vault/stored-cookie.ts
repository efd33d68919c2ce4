import { z } from 'zod';

const cookieRecord = z.looseObject({ name: z.string(), value: z.string() });

/** A sign-in cookie as it is kept. Only name and value count when it is put back. */
export interface StoredCookie {
  name: string;
  value: string;
  path?: string;
  secure?: boolean;
  httpOnly?: boolean;
  sameSite?: string;
}

/** Undefined for a text that is no cookie record. */
export function parseStoredCookie(text: string): StoredCookie | undefined {
  try {
    return cookieRecord.parse(JSON.parse(text));
  } catch {
    return undefined;
  }
}
