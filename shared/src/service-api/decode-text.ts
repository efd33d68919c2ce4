// Node.js lacks most of code page 949.
import { TextDecoder } from '@exodus/bytes/encoding.js';

/**
 * Decodes a file in the encodings that Korean and English programs use; throws for others. Client and service
 * share it, because citations count offsets in its result.
 */
export function decodeText(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return decode('utf-16le', bytes);
  if (first === 0xfe && second === 0xff) return decode('utf-16be', bytes);
  try {
    return decode('utf-8', bytes);
  } catch {
    // The WHATWG name for code page 949.
    return isWestern(bytes) ? decodeWestern(bytes) : decode('euc-kr', bytes);
  }
}

/** Keeps the byte order mark, because citations count it. */
function decode(encoding: string, bytes: Uint8Array): string {
  return new TextDecoder(encoding, { fatal: true, ignoreBOM: true }).decode(bytes);
}

/**
 * Distinguishes Western from Korean text: accented letters are single bytes between ASCII letters, Korean
 * ones come in pairs.
 */
function isWestern(bytes: Uint8Array): boolean {
  let alone = 0;
  let paired = 0;
  for (let i = 0; i < bytes.length; i++) {
    if (!isHigh(bytes[i])) continue;
    if (isHigh(bytes[i - 1]) || isHigh(bytes[i + 1])) paired++;
    else alone++;
  }
  return alone > paired;
}

function isHigh(byte = 0): boolean {
  return byte > 0x7f;
}

function decodeWestern(bytes: Uint8Array): string {
  const text = decode('windows-1252', bytes);
  // This encoding accepts every byte, but control characters don't occur in text.
  if (/[\0\x80-\x9f]/.test(text)) throw new Error('The file holds no text');
  return text;
}
