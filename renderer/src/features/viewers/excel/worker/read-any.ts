import { readBinary } from './read-binary.ts';
import { readText, type TextFormat } from './read-text.ts';
import type { WorkbookSnapshot } from './snapshot.ts';
import { repackPlainly, unpackWorkbook } from './workbook-parts.ts';

const ZIP = [0x50, 0x4b, 0x03, 0x04];
const COMPOUND_FILE = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1];

/** Reads what else counts as a workbook. What a file is, its first bytes tell before its name. */
export function readAny(bytes: Uint8Array, textFormat: TextFormat | undefined): WorkbookSnapshot {
  if (startsWith(bytes, ZIP)) return readBinary(repackPlainly(unpackWorkbook(bytes)));
  if (textFormat && !startsWith(bytes, COMPOUND_FILE)) return readText(bytes, textFormat);
  return readBinary(bytes);
}

function startsWith(bytes: Uint8Array, signature: readonly number[]): boolean {
  return signature.every((byte, i) => bytes[i] === byte);
}
