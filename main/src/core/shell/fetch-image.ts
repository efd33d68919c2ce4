import { AppError } from '#shared/errors/app-error.ts';
import { readBeginning } from '#shared/http/read-beginning.ts';

const TIME_LIMIT_MS = 30_000;
const MAX_IMAGE_BYTES = 50 * 1024 * 1024;

export type ImageFetch = (url: string, options: { signal: AbortSignal }) => Promise<Response>;

export async function fetchImage(url: string, fetch: ImageFetch): Promise<Buffer> {
  const download = new AbortController();
  try {
    const response = await fetch(url, {
      signal: AbortSignal.any([download.signal, AbortSignal.timeout(TIME_LIMIT_MS)]),
    });
    checkImageResponse(response);
    return await readImage(response);
  } finally {
    download.abort();
  }
}

function checkImageResponse({ ok, status, headers }: Response): void {
  if (!ok) {
    throw new AppError({
      code: ['AppShell', 'ImageDownloadFailed'],
      message: `이미지 다운로드에 실패했습니다: ${status}`,
    });
  }
  const contentType = headers.get('content-type');
  if (contentType !== null && !contentType.toLowerCase().startsWith('image/')) {
    throw new AppError({
      code: ['AppShell', 'InvalidImageContentType'],
      message: `이미지 응답이 아닙니다: ${contentType}`,
    });
  }
}

async function readImage({ body }: Response): Promise<Buffer> {
  const bytes = Buffer.concat(body ? await readBeginning(body, MAX_IMAGE_BYTES + 1) : []);
  if (bytes.length > MAX_IMAGE_BYTES) {
    throw new AppError({ code: ['AppShell', 'ImageTooLarge'], message: '이미지가 너무 큽니다.' });
  }
  return bytes;
}
