/*
 * Runs the count on real files in a temporary folder: a.pdf and b/c.docx count, while d.exe and
 * the excluded Temp/e.pdf do not.
 */
import { expect, test } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import { writeFiles } from '../../testing/write-files.ts';
import { countSupportedFiles } from './count-supported-files.ts';

test('counts the documents of a folder that could be synced', async () => {
  const folder = createTempDirectory();
  writeFiles(folder, 'a.pdf', 'b/c.docx', 'd.exe', 'Temp/e.pdf');
  expect(await countSupportedFiles(folder, { exclude: ['Temp/**'] })).toBe(2);
});
