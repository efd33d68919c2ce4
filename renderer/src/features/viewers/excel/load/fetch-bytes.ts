/*
 * Fetches a rendering as bytes and turns a response without a success status into an `AppError`
 * that carries its address, status and body text.
 */
import { AppError } from '#shared/errors/app-error.ts';
import { fetchRendering } from '../../rendering/fetch-rendering.ts';

export async function fetchBytes(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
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
