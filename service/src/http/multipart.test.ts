import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { saveFile } from './multipart.ts';

test('a file whose upload has broken off before it is saved is not waited for', async () => {
  const content = new PassThrough().on('error', () => {});
  content.destroy(new Error('The form broke off'));
  await new Promise((resolve) => content.once('close', resolve));
  const saving = saveFile(content, join(import.meta.dirname, 'nowhere', 'upload'));
  await expect(saving).rejects.toThrow('The form broke off');
});
