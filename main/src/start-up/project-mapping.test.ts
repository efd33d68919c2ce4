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

test('a shown folder is synchronised until its last window leaves it', async () => {
  await mapping.handleProjectMapped('/docs');
  await mapping.handleProjectUnmapped('/docs');
  expect(calls).toEqual(['start']);
  shown = ['/other'];
  await mapping.handleProjectUnmapped('/docs');
  expect(calls).toEqual(['start', `stop ${PROJECT}`]);
});

test('a window on the same project under another path keeps it running', async () => {
  shown = ['/link'];
  await mapping.handleProjectUnmapped('/docs');
  expect(calls).toEqual([]);
});

test('a folder stops for the account that it was started for, whoever is signed in by then', async () => {
  await mapping.handleProjectMapped('/docs');
  projectIds = { '/docs': 9 };
  shown = [];
  await mapping.handleProjectUnmapped('/docs');
  expect(calls).toEqual(['start', `stop ${PROJECT}`]);
});

test('nothing starts for a window that closed meanwhile', async () => {
  ensureProjectId.mockImplementation(async () => {
    shown = [];
    return PROJECT;
  });
  await mapping.handleProjectMapped('/docs');
  expect(calls).toEqual([]);
});

test('what started for a window that closed meanwhile stops again', async () => {
  start.mockImplementation(async () => {
    shown = [];
  });
  await mapping.handleProjectMapped('/docs');
  expect(calls).toEqual([`stop ${PROJECT}`]);
});

test('failures stay here, and a folder without a project has nothing to stop', async () => {
  ensureProjectId.mockRejectedValue(new Error('offline'));
  await mapping.handleProjectMapped('/docs');
  await mapping.handleProjectUnmapped('/new');
  expect(calls).toEqual([]);
  expect(console.error).toHaveBeenCalledOnce();
});
