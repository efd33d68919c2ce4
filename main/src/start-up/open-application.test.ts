import { beforeEach, expect, test, vi } from 'vitest';
import { openApplication } from './open-application.ts';

const generateMenus = vi.fn(async () => {});
const getRecentProjects = vi.fn<() => Promise<string[]>>();
const tryHandleOpenProjectArg = vi.fn(() => false);
const createWindow = vi.fn();
const closeAllWindows = vi.fn();
const authWindow = { destroy: vi.fn() };

const open = () =>
  openApplication({
    generateMenus,
    projectService: { getRecentProjects },
    deepLinkService: { tryHandleOpenProjectArg },
    windowManager: { createWindow, closeAllWindows, getAllWindows: () => [authWindow as never] },
  });

beforeEach(() => {
  vi.clearAllMocks();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  getRecentProjects.mockResolvedValue([]);
  createWindow.mockImplementation((type) => type);
});

test.each([
  ['workspace', async () => []],
  ['project-launcher', async () => ['/docs']],
  [
    'workspace',
    async () => {
      throw new Error('database is locked');
    },
  ],
])('opens the %s window in place of all others', async (type, recentProjects) => {
  getRecentProjects.mockImplementation(recentProjects);
  generateMenus.mockRejectedValue(new Error('no menu'));
  await open();
  expect(closeAllWindows).toHaveBeenCalledWith({ except: type });
});

test('a folder named at the start opens instead, and only the sign-in window closes', async () => {
  tryHandleOpenProjectArg.mockReturnValueOnce(true);
  await open();
  expect(authWindow.destroy).toHaveBeenCalledOnce();
  expect([createWindow, closeAllWindows].map((operation) => operation.mock.calls)).toEqual([[], []]);
});
