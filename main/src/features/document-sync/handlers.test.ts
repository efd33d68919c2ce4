import type { IpcMainInvokeEvent } from 'electron';
import { expect, test, vi } from 'vitest';
import { FakeWindow } from '../../core/windows/testing/fake-window.ts';
import { createDocSyncHandlers } from './handlers.ts';
import type { DocSyncService } from './service.ts';

const PROJECT = 7;

test('a window on its way to a project changes nothing of what the others cover', () => {
  const [first, second] = [new FakeWindow(), new FakeWindow()];
  const shown: FakeWindow[] = [];
  const updateScopeGroupState = vi.fn();
  const { handlers } = createDocSyncHandlers(
    { updateScopeGroupState } as Partial<DocSyncService> as DocSyncService,
    {
      windowManager: {
        getWorkspaceWindows: () => shown.map(({ asBrowserWindow }) => asBrowserWindow),
        getProjectPathForWindow: () => '/docs',
      },
      projectService: { getProjectId: () => PROJECT },
      documentFolders: { validateGlobPattern: () => true },
    },
  );
  const cover = ({ webContents }: FakeWindow, activeGroupId: number) => {
    const event = { sender: webContents } as unknown as IpcMainInvokeEvent;
    (handlers as Record<string, (...args: unknown[]) => unknown>).updateScopeGroupState?.(event, PROJECT, {
      activeGroupId,
    });
  };

  cover(first, 1);
  shown.push(first);
  cover(second, 2);
  cover(first, 3);
  shown.push(second);
  cover(second, 4);
  expect(updateScopeGroupState.mock.calls.map(([, { activeGroupId }]) => activeGroupId)).toEqual([1, 3, 4]);
});
