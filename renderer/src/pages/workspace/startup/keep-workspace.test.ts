// @vitest-environment jsdom
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { columnSettingsAtom } from '#renderer/features/layout/layout.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { registerPanelKinds } from '#renderer/features/panels/panel-kinds.ts';
import { clearPanels, mainPanelIdsAtom } from '#renderer/features/panels/panels.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { filePanelKind } from '#renderer/features/viewers/file-panel.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { keepWorkspaceOfFolder } from './keep-workspace.ts';

const pane = { panelIds: ['a.md'], activePanelId: 'a.md' };
const columns = { isSidebarOpen: true, sidebarWidth: 300, isChatOpen: true, chatWidth: 500 };
const panels = {
  panels: [{ id: 'a.md', type: 'file', filePath: 'a.md' }],
  main: pane,
  sub: { panelIds: [], activePanelId: null },
  focusedPane: 'main',
};

/** One of every version that was ever released, as it was stored. */
const stored = [
  { columns, splitRatio: 0.5, ...panels },
  { version: 1, columns, splitRatio: 0.5, conversationId: '7', ...panels },
];

beforeEach(() => {
  registerPanelKinds({ file: filePanelKind });
  localStorage.clear();
  clearPanels();
  pageStore.set(viewingChatIdAtom, null);
  pageStore.set(projectIdAtom, null);
  onTestFinished(keepWorkspaceOfFolder());
});

test.each(stored)('the tabs and columns of version $version are taken over', (workspace) => {
  localStorage.setItem('workspace:1', JSON.stringify(workspace));
  pageStore.set(projectIdAtom, 1);
  expect(pageStore.get(mainPanelIdsAtom)).toEqual(['a.md']);
  expect(pageStore.get(columnSettingsAtom)).toEqual(columns);
});

test('what is stored now has an example above', () => {
  pageStore.set(projectIdAtom, 1);
  pageStore.set(viewingChatIdAtom, '7');
  const written = JSON.parse(localStorage.getItem('workspace:1') ?? '');
  const latest = stored.at(-1);
  expect(written.version).toBe(stored.length - 1);
  expect(Object.keys(written).sort()).toEqual(Object.keys(latest ?? {}).sort());
});

test('the conversation on view comes back with its folder, unless another one is on view by then', () => {
  localStorage.setItem('workspace:1', JSON.stringify(stored[1]));
  pageStore.set(projectIdAtom, 1);
  expect(pageStore.get(viewingChatIdAtom)).toBe('7');
  pageStore.set(projectIdAtom, null);
  pageStore.set(viewingChatIdAtom, '8');
  pageStore.set(projectIdAtom, 1);
  expect(pageStore.get(viewingChatIdAtom)).toBe('8');
});
