import { ClipboardItem, clipboard, nativeImage } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import { fetchImage, type ImageFetch } from './fetch-image.ts';

export async function copyImageFromUrl(url: string, fetch: ImageFetch): Promise<void> {
  const image = nativeImage.createFromBuffer(await fetchImage(url, fetch));
  if (image.isEmpty()) {
    throw new AppError({
      code: ['AppShell', 'InvalidImageBuffer'],
      message: '클립보드에 복사할 수 없는 이미지입니다.',
    });
  }
  const picture = new Blob([new Uint8Array(image.toPNG())]);
  await clipboard.write([new ClipboardItem({ 'image/png': picture })]);
}
