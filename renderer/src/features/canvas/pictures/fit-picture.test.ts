// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { fitPicture } from './fit-picture.ts';

/** Only the header of a picture, which is enough if it isn't decoded. */
function png(width: number, height: number): Blob {
  const head = new DataView(new ArrayBuffer(33));
  for (const [index, byte] of [0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10].entries()) head.setUint8(index, byte);
  head.setUint32(8, 13);
  head.setUint32(12, 0x49484452);
  head.setUint32(16, width);
  head.setUint32(20, height);
  return new Blob([head.buffer]);
}

test.each([
  ['a picture with too many pixels', png(8000, 4001), 'imageResolutionTooLarge'],
  ['a large file', new Blob([new Uint8Array(32 * 1024 * 1024 + 1)]), 'imageInputTooLarge'],
  [
    'SVG',
    new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>']),
    'imageFormatUnsupported',
  ],
  ['a broken file', new Blob(['GIF']), 'imageInsertFailed'],
])('%s is refused before it is decoded', async (_case, file, fault) => {
  await expect(fitPicture(file)).rejects.toMatchObject({ fault });
});

test('a picture that fits stays as it is', async () => {
  const { source, ...size } = await fitPicture(png(1286, 900));
  expect(source).toMatch(/^data:image\/png;base64,iVBORw0KGgo/);
  expect(size).toEqual({ width: 1286, height: 900 });
});
