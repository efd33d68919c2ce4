/**
 * The text of a file in one of the encodings that Korean and English programs save; it throws for others. Both
 * sides read texts with it, since citations count in what it gives.
 */
export function decodeText(bytes: Uint8Array): string {
  for (const encoding of encodingsOf(bytes)) {
    try {
      // A byte order mark stays: it counts, too.
      return new TextDecoder(encoding, { fatal: true, ignoreBOM: true }).decode(bytes);
    } catch {
      // It is in the next one.
    }
  }
  throw new Error('The text has an unknown encoding');
}

function encodingsOf([first, second]: Uint8Array): string[] {
  if (first === 0xff && second === 0xfe) return ['utf-16le'];
  if (first === 0xfe && second === 0xff) return ['utf-16be'];
  // By this name go the Windows code page 949 and its older part alike.
  return ['utf-8', 'euc-kr'];
}
