/*
 * Brings a workbook from its address to the screen: the bytes are fetched, parsed in a worker and
 * handed to `show`. A failure in any of these steps, showing included, can lead to the second
 * attempt. An abort is not treated as a failure: it leaves with the signal's own reason, without a
 * warning or a retry.
 */
import i18next from 'i18next';
import { AppError } from '#shared/errors/app-error.ts';
import { messageOf } from '#shared/errors/describe-error.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { fetchRendering } from '../../rendering/fetch-rendering.ts';
import type { Rendering } from '../../rendering/rendering-reader.ts';
import { serializeError } from '../serialize-error.ts';
import type { WorkbookSnapshot } from '../worker/snapshot.ts';
import { parseInWorker } from './parse-in-worker.ts';

const log = areaLog('ExcelViewer');

export interface WorkbookSource extends Rendering {
  /** Its ending tells how a text file is separated. */
  filePath: string;
}

/** Fetches, parses and shows a workbook. After a failure it tries once more with a new address. */
export async function loadWorkbook(
  { filePath, renderUrl, renewRenderUrl }: WorkbookSource,
  show: (workbook: WorkbookSnapshot) => Promise<void>,
  signal: AbortSignal,
): Promise<void> {
  if (!renderUrl) {
    throw new AppError({
      code: ['ExcelViewer', 'FilePathMissing'],
      message: i18next.t('viewers:filePathMissing'),
    });
  }
  const loadFrom = async (url: string) =>
    show(await parseInWorker(await fetchBytes(url, signal), filePath, signal));

  try {
    await loadFrom(renderUrl);
  } catch (error) {
    signal.throwIfAborted();
    log.warn('로드 실패, 재시도 시작...', serializeError(error));
    // The first error is passed on when a new address can't be had or wouldn't help: blob and data
    // addresses don't expire like a signed one, and a file that is too large stays so.
    if (!renewRenderUrl || /^(blob|data):/.test(renderUrl) || isTooLarge(error)) throw error;
    // The catch stands behind both steps, so a failed renewal is reported like a failed second
    // load.
    await renewRenderUrl()
      .then(loadFrom)
      .catch((retryError) => {
        signal.throwIfAborted();
        throw new AppError({
          code: ['ExcelViewer', 'RetryFailed'],
          message: i18next.t('viewers:retryFailed', { message: messageOf(retryError) }),
          cause: retryError,
        });
      });
  }
}

/** Whether another attempt would fail in the same way. */
export function isTooLarge(error: unknown): boolean {
  // Compares with true, so errors whose meta lacks the field count as worth another attempt.
  return error instanceof AppError && error.meta.isTooLarge === true;
}

async function fetchBytes(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const response = await fetchRendering(url, { signal });
  if (response.ok) return response.arrayBuffer();
  throw new AppError({
    code: ['ExcelViewer', 'Fetch'],
    message: 'ExcelViewer fetch 실패',
    url,
    status: response.status,
    response: await response.text(),
  });
}
