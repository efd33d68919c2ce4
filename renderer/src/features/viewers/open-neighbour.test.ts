import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import { panelMapAtom } from '#renderer/features/panels/panels.ts';
import { fileTreeAtom, syncablePathsAtom } from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { pathSeparator } from '#renderer/shared/paths.ts';
import { neighbourOf, openNeighbour } from './open-neighbour.ts';

test.each([
  ['prices.md', 'docs/2025/prices.md'],
  ['./prices.md#water', 'docs/2025/prices.md'],
  ['../2024/price%20list.md?plain', 'docs/2024/price list.md'],
  ['..\\100%.md', 'docs/100%.md'],
  ['/readme.md', 'readme.md'],
  ['../../../../../etc/passwd', 'etc/passwd'],
])('"%s" leads to %s', (address, path) => {
  const from = ['docs', '2025', 'contents.md'].join(pathSeparator);
  expect(neighbourOf(from, address)).toBe(path.replaceAll('/', pathSeparator));
});

test('a link to a file that the folder lacks says so and opens nothing', () => {
  vi.spyOn(toast, 'error').mockReturnValue('');
  pageStore.set(fileTreeAtom, []);
  pageStore.set(syncablePathsAtom, new Set(['prices.md']));
  const shown = () =>
    [...pageStore.get(panelMapAtom).values()].map((panel) => 'filePath' in panel && panel.filePath);
  openNeighbour('contents.md', 'gone.md');
  expect([vi.mocked(toast.error).mock.calls.length, shown()]).toEqual([1, []]);
  openNeighbour('contents.md', 'prices.md');
  expect([vi.mocked(toast.error).mock.calls.length, shown()]).toEqual([1, ['prices.md']]);
});
