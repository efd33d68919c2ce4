import { z } from 'zod';

const cookieRecord = z.looseObject({ name: z.string(), value: z.string() });

/** A stored sign-in cookie. Only name and value are restored. */
export interface StoredCookie {
  name: string;
  value: string;
  path?: string;
  secure?: boolean;
  httpOnly?: boolean;
  sameSite?: string;
}

/** Undefined if the text is no valid cookie. */
export function parseStoredCookie(text: string): StoredCookie | undefined {
  try {
    return cookieRecord.parse(JSON.parse(text));
  } catch {
    return undefined;
  }
}
