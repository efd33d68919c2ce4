import { messageOf } from '#shared/errors/describe-error.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { TextFormat } from '#shared/service-api/text-table.ts';
import { type SerializedError, serializeError } from '../serialize-error.ts';
import { readOoxml } from './ooxml/read-ooxml.ts';
import { readAny } from './read-any.ts';
import type { WorkbookSnapshot } from './snapshot.ts';
import { WorkbookTooLarge } from './workbook-parts.ts';

const log = areaLog('ExcelParser');

export interface ParseRequest {
  buffer: ArrayBuffer;
  textFormat?: TextFormat;
}

export type ParseAnswer =
  | { success: true; data: WorkbookSnapshot }
  | { success: false; error: string; stack?: string; details: SerializedError; isTooLarge?: boolean };

/** Errors are returned to the page as results. */
export function parseWorkbook({ buffer, textFormat }: ParseRequest): ParseAnswer {
  try {
    return { success: true, data: readWorkbook(new Uint8Array(buffer), textFormat) };
  } catch (error) {
    return {
      success: false,
      error: messageOf(error),
      stack: error instanceof Error ? error.stack : undefined,
      details: serializeError(error),
      isTooLarge: error instanceof WorkbookTooLarge,
    };
  }
}

function readWorkbook(bytes: Uint8Array, textFormat: TextFormat | undefined): WorkbookSnapshot {
  try {
    return readOoxml(bytes);
  } catch (ooxmlError) {
    if (ooxmlError instanceof WorkbookTooLarge) throw ooxmlError;
    const snapshot = readOtherwise(bytes, textFormat, ooxmlError);
    log.warn('OOXML 읽기 실패, 대체 리더 사용', serializeError(ooxmlError));
    return snapshot;
  }
}

function readOtherwise(
  bytes: Uint8Array,
  textFormat: TextFormat | undefined,
  ooxmlError: unknown,
): WorkbookSnapshot {
  try {
    return readAny(bytes, textFormat);
  } catch (generalError) {
    const message = [
      'OOXML 리더와 대체 리더가 모두 실패했습니다.',
      `OOXML: ${messageOf(ooxmlError)}`,
      `General: ${messageOf(generalError)}`,
    ].join('\n');
    const cause = { ooxml: serializeError(ooxmlError), general: serializeError(generalError) };
    throw new Error(message, { cause });
  }
}
