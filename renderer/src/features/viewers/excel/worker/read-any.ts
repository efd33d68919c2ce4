import { readTextTable, type TextFormat } from '#shared/service-api/text-table.ts';
import { readBinary } from './read-binary.ts';
import { showTextTable } from './show-text-table.ts';
import type { WorkbookSnapshot } from './snapshot.ts';
import { repackPlainly, unpackWorkbook } from './workbook-parts.ts';

/** Reads all other kinds of workbooks. The first bytes decide about the kind, then the name. */
export function readAny(bytes: Uint8Array, textFormat: TextFormat | undefined): WorkbookSnapshot {
  const table = readTextTable(bytes, textFormat);
  if (table) return showTextTable(table);
  const isZip = bytes[0] === 0x50;
  return readBinary(isZip ? repackPlainly(unpackWorkbook(bytes)) : bytes);
}
