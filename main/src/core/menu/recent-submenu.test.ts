import type { MenuItemConstructorOptions } from 'electron';
import { expect, test } from 'vitest';
import { buildOpenRecentSubmenu, type RecentSubmenuContext } from './recent-submenu.ts';

function submenu(folderPaths: string[], place: Pick<RecentSubmenuContext, 'platform' | 'homePath'>) {
  const calls: string[] = [];
  const items = buildOpenRecentSubmenu(folderPaths, {
    ...place,
    translate: (key) => key,
    openInCurrentWindow: (folderPath) => calls.push(`current ${folderPath}`),
    openInNewWindow: (folderPath) => calls.push(`new ${folderPath}`),
    clearRecentProjects: () => calls.push('clear'),
  });
  return { items, calls };
}

const submenuOf = (item?: MenuItemConstructorOptions) =>
  (item?.submenu ?? []) as MenuItemConstructorOptions[];
const click = (item?: MenuItemConstructorOptions) => (item?.click as (() => void) | undefined)?.();

test('without folders', () => {
  const { items } = submenu([], { platform: 'win32', homePath: 'C:\\Users\\a' });
  expect(items).toMatchObject([
    { id: 'no-recent-projects', label: 'menu:noRecentProjects', enabled: false },
    { label: 'menu:clearRecentProjects' },
  ]);
});

test.each([
  ['darwin', '/Users/a', '/Users/a/Docs', 'Docs', '~/Docs'],
  ['darwin', '/Users/a', '/Users/a', 'a', '~'],
  ['darwin', '/Users/a', '/Users/ab', 'ab', '/Users/ab'],
  ['win32', 'C:\\Users\\a', 'C:\\Users\\a\\Docs', 'Docs', '~\\Docs'],
  ['win32', 'C:\\Users\\a', 'D:\\', 'D:\\', 'D:\\'],
  ['darwin', '/Users/a', '/R&D', 'R&&D', '/R&D'],
] as const)('on %s with home %s, %s shows as %s at %s', (platform, homePath, folderPath, label, toolTip) => {
  const [item] = submenu([folderPath], { platform, homePath }).items;
  expect(item).toMatchObject({ label, toolTip });
  expect(item?.sublabel).toBe(platform === 'darwin' ? toolTip : undefined);
});

test('each folder opens here or in a new window', () => {
  const { items, calls } = submenu(['/a', '/b'], { platform: 'linux', homePath: '/home/u' });
  expect(items.map(({ type, label }) => type ?? label)).toEqual([
    'a',
    'b',
    'separator',
    'menu:clearRecentProjects',
  ]);
  for (const item of submenuOf(items[1])) click(item);
  click(items[3]);
  expect(calls).toEqual(['current /b', 'new /b', 'clear']);
});
