import i18next from 'i18next';
import { toast } from 'sonner';
import { filePanel, openPanel } from '#renderer/features/panels/panels.ts';
import { syncablePathsAtom } from '#renderer/features/project/documents.ts';
import { decodeAddress } from '#renderer/shared/links/fragment-name.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { pathCompareKey, pathSeparator } from '#renderer/shared/paths.ts';
import { isUnknownFile } from './close-unknown-files.ts';

/** Opens a file of the project by a link in another file. Shows a message if it doesn't exist. */
export function openNeighbour(filePath: string, address: string): void {
  const path = neighbourOf(filePath, address);
  const known = pageStore.get(syncablePathsAtom);
  const key = pathCompareKey(path);
  const sameFile = known.has(path) ? path : [...known].find((one) => pathCompareKey(one) === key);
  const target = sameFile ?? path;
  if (isUnknownFile(target)) toast.error(i18next.t('viewers:linkedFileMissing', { path }));
  else openPanel(filePanel(target));
}

/** Resolves a path as on the web: a leading slash is the project folder, and ".." can't leave it. */
export function neighbourOf(filePath: string, address: string): string {
  const [target = ''] = address.split(/[?#]/, 1);
  const names = /^[\\/]/.test(target) ? [] : filePath.split(pathSeparator).slice(0, -1);
  for (const name of decodeAddress(target).split(/[\\/]/)) {
    if (name === '..') names.pop();
    else if (name !== '.' && name !== '') names.push(name);
  }
  return names.join(pathSeparator);
}
