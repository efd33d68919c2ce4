import { ClipboardItem, clipboard, nativeImage } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import type { ProxiedFetch } from '../net/proxied-fetch.ts';
import { fetchImage } from './fetch-image.ts';

export async function copyImageFromUrl(url: string, fetch: ProxiedFetch): Promise<void> {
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
