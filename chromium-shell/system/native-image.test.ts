import { expect, test } from 'vitest';
import { nativeImage } from './native-image.ts';

test.each([
  ['Delivery note 4471.png', { width: 1440, height: 1920 }],
  ['납품 확인서.jpg', { width: 1440, height: 1920 }],
  ['missing.png', { width: 0, height: 0 }],
])('%s has its size', (name, size) => {
  const image = nativeImage.createFromPath(`service/samples/스캔/${name}`);
  expect([image.getSize(), image.isEmpty()]).toEqual([size, size.width === 0]);
});
