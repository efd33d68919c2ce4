import { type NativeScanResult, scanDirectoryScopedAsync } from '../listing/scan-directory.ts';

/** Looks at the folders that the given one joins whenever it is told to, and answers with what it found. */
const [folder = '', ...sources] = process.argv.slice(2);
let last: NativeScanResult | undefined;
process.on('message', async () => {
  const before = last;
  last = await scanDirectoryScopedAsync(folder, [], [], ['txt'], sources, before);
  const paths = last.entries.map(({ path }) => path).sort();
  process.send?.({ paths, errors: last.errors, isUnchanged: last === before });
});
