import { app, type MenuItemConstructorOptions } from 'electron';
import { expect, test, vi } from 'vitest';
import { buildDockMenu } from './dock-menu.ts';
import { buildJumpList } from './jump-list.ts';
import { TaskbarMenuService } from './taskbar-menu.ts';

const program = 'C:\\Torvan\\Torvan.exe';
const translate = (key: string) => key;
const options = { program, launchArguments: [], removedItems: [], translate };

const createMenu = (folderPaths: string[], admission = { isGranted: true }) =>
  new TaskbarMenuService({
    admission,
    projectService: { getRecentProjects: async () => folderPaths },
    windowManager: { createWindow: vi.fn() },
    translate,
    openOrFocusProject: vi.fn(),
    platform: 'win32',
  });

test('jump list: folders first, then a new window', () => {
  expect(buildJumpList(['C:\\Docs'], options)).toEqual([
    {
      type: 'custom',
      name: 'menu:jumpList.recentFolders',
      items: [
        {
          type: 'task',
          program,
          args: '--open-project="C:\\Docs"',
          iconPath: 'C:\\Windows\\System32\\imageres.dll',
          iconIndex: 265,
          title: 'Docs',
          description: 'C:\\Docs',
        },
      ],
    },
    {
      type: 'tasks',
      items: [
        {
          type: 'task',
          program,
          args: '--open-project',
          iconPath: program,
          iconIndex: 0,
          title: 'menu:jumpList.newWindow',
        },
      ],
    },
  ]);
  expect(buildJumpList([], options)).toMatchObject([{ type: 'tasks' }]);
});

test.each([
  ['C:\\My Docs\\2026', String.raw`--open-project="C:\My Docs\2026"`],
  // Windows reads a single backslash before the quote as its escape.
  ['D:\\', String.raw`--open-project="D:\\"`],
])('%s is passed as one argument', (folderPath, args) => {
  const [folders] = buildJumpList([folderPath], options);
  expect(folders?.items?.[0]?.args).toBe(args);
});

test('in development a task starts the program with the same application', () => {
  const launchArguments = ['C:\\My Code\\torvan', '--user-data-dir=D:\\'];
  const [folders, tasks] = buildJumpList(['C:\\Docs'], { ...options, launchArguments });
  const start = String.raw`"C:\My Code\torvan" "--user-data-dir=D:\\" --open-project`;
  expect([folders, tasks].map((category) => category?.items?.[0]?.args)).toEqual([
    `${start}="C:\\Docs"`,
    start,
  ]);
});

test('a folder that the user removed from the jump list is not added again at once', async () => {
  const [folders] = buildJumpList(['C:\\A', 'C:\\B'], options);
  const removedItems = folders?.items?.slice(0, 1) ?? [];
  vi.spyOn(app, 'getJumpListSettings').mockReturnValue({ minItems: 0, removedItems });
  const setJumpList = vi.spyOn(app, 'setJumpList').mockReturnValue('ok');
  await createMenu(['C:\\A', 'C:\\B']).generate();
  expect(setJumpList.mock.lastCall?.[0]?.[0]?.items?.map(({ title }) => title)).toEqual(['B']);
  vi.restoreAllMocks();
});

test('dock menu', () => {
  const calls: string[] = [];
  const context = {
    translate,
    openOrFocusProject: (folderPath: string) => calls.push(folderPath),
    createNewWindow: () => calls.push('new'),
  };
  const items = buildDockMenu(['/Users/a/Docs'], context);
  expect(items.map(({ type, label }) => type ?? label)).toEqual([
    'Docs',
    'separator',
    'menu:jumpList.newWindow',
  ]);
  for (const { click } of items as MenuItemConstructorOptions[]) (click as (() => void) | undefined)?.();
  expect(calls).toEqual(['/Users/a/Docs', 'new']);
  expect(buildDockMenu([], context)).toHaveLength(1);
});

test('recent folders are removed after signing out', async () => {
  const setJumpList = vi.spyOn(app, 'setJumpList').mockReturnValue('ok');
  const admission = { isGranted: true };
  const menu = createMenu(['C:\\Docs'], admission);
  await menu.generate();
  expect(JSON.stringify(setJumpList.mock.lastCall)).toContain('Docs');
  admission.isGranted = false;
  await menu.generate();
  expect(setJumpList).toHaveBeenLastCalledWith(null);
});
