import type { BrowserWindow } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { ProjectMapping } from './project-mapping.ts';

const PROJECT = 7;
/** Folders that windows show; "/link" leads to the project of "/docs". */
let shown: string[];
let calls: string[];
/** Those of the account that is signed in. */
let projectIds: Record<string, number>;
const ensureProjectId = vi.fn<() => Promise<number>>();
const start = vi.fn<() => Promise<void>>();

const mapping = new ProjectMapping({
  windowManager: {
    hasWorkspaceWindow: (folderPath) => shown.includes(folderPath),
    getWorkspaceWindows: () => shown as unknown as BrowserWindow[],
    getProjectPathForWindow: (window) => window as unknown as string,
  },
  projectService: {
    ensureProjectId,
    getProjectId: (folderPath) => projectIds[folderPath] ?? null,
  },
  docSyncService: {
    start,
    stop: async (projectId) => {
      calls.push(`stop ${projectId}`);
    },
  },
});

beforeEach(() => {
  shown = ['/docs'];
  calls = [];
  projectIds = { '/docs': PROJECT, '/link': PROJECT, '/other': 8 };
  ensureProjectId.mockReset().mockResolvedValue(PROJECT);
  start.mockReset().mockImplementation(async () => {
    calls.push('start');
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

test('a folder is synchronised until its last window leaves it', async () => {
  await mapping.handleProjectMapped('/docs');
  await mapping.handleProjectUnmapped('/docs');
  expect(calls).toEqual(['start']);
  shown = ['/other'];
  await mapping.handleProjectUnmapped('/docs');
  expect(calls).toEqual(['start', `stop ${PROJECT}`]);
});

test('a window with the same project under another path keeps it running', async () => {
  shown = ['/link'];
  await mapping.handleProjectUnmapped('/docs');
  expect(calls).toEqual([]);
});

test('a folder is stopped for the account that started it, even after another sign-in', async () => {
  await mapping.handleProjectMapped('/docs');
  projectIds = { '/docs': 9 };
  shown = [];
  await mapping.handleProjectUnmapped('/docs');
  expect(calls).toEqual(['start', `stop ${PROJECT}`]);
});

test('nothing starts if the window has closed in the meantime', async () => {
  ensureProjectId.mockImplementation(async () => {
    shown = [];
    return PROJECT;
  });
  await mapping.handleProjectMapped('/docs');
  expect(calls).toEqual([]);
});

test('stops again if the window closes while it starts', async () => {
  start.mockImplementation(async () => {
    shown = [];
  });
  await mapping.handleProjectMapped('/docs');
  expect(calls).toEqual([`stop ${PROJECT}`]);
});

test('errors are only logged, and a folder without a project is ignored', async () => {
  ensureProjectId.mockRejectedValue(new Error('offline'));
  await mapping.handleProjectMapped('/docs');
  await mapping.handleProjectUnmapped('/new');
  expect(calls).toEqual([]);
  expect(console.error).toHaveBeenCalledOnce();
});
