// The runtimes disagree about older encodings: Node.js lacks most of the Windows code page 949.
import { TextDecoder } from '@exodus/bytes/encoding.js';

/**
 * The text of a file in one of the encodings that Korean and English programs save; it throws for others. Both
 * sides read texts with it, since citations count in what it gives.
 */
export function decodeText(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return decode('utf-16le', bytes);
  if (first === 0xfe && second === 0xff) return decode('utf-16be', bytes);
  try {
    return decode('utf-8', bytes);
  } catch {
    // "euc-kr" is the standard's name for the whole of code page 949.
    return isWestern(bytes) ? decodeWestern(bytes) : decode('euc-kr', bytes);
  }
}

/** A byte order mark stays: citations count it, too. */
function decode(encoding: string, bytes: Uint8Array): string {
  return new TextDecoder(encoding, { fatal: true, ignoreBOM: true }).decode(bytes);
}

/** Accented letters and curly quotes stand alone among plain letters, where Korean ones take two bytes each. */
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
  // Every byte has a sign in this encoding, but no text has these.
  if (/[\0\x80-\x9f]/.test(text)) throw new Error('The file holds no text');
  return text;
}
