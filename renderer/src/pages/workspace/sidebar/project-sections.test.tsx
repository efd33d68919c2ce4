// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { isSettingsOpenAtom } from '#renderer/features/layout/is-settings-open.ts';
import {
  localJobProgressAtom,
  md5ToDocumentAtom,
  syncablePathsAtom,
  totalFileCountAtom,
} from '#renderer/features/project/documents.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { ProjectSections } from './project-sections.tsx';

beforeEach(async () => {
  await openTestPage('en');
  pageStore.set(projectPathAtom, '/papers');
  pageStore.set(totalFileCountAtom, 1);
  pageStore.set(syncablePathsAtom, new Set(['a.pdf']));
  pageStore.set(localJobProgressAtom, new Map([['a.pdf', 'uploading']]));
  pageStore.set(md5ToDocumentAtom, new Map());
});

test('what is said of the notice at the end leads to its setting', async () => {
  render(<ProjectSections />);
  (await screen.findByRole('button', { name: 'Notification settings' })).click();
  expect(pageStore.get(isSettingsOpenAtom)).toBe(true);
});

test('documents count as on their way only once their user has agreed to upload them', async () => {
  const rulesLostAt = 5;
  vi.mocked(window.torvan.config.get).mockImplementation(async (key) => ({
    ok: true,
    data: (key === 'sync.rulesLostAt' ? rulesLostAt : null) as never,
  }));
  pageStore.set(projectIdAtom, 1);
  render(<ProjectSections />);
  const agree = await screen.findByRole('button', { name: 'Upload documents' });
  expect(screen.queryByText('Processing documents...')).toBeNull();
  agree.click();
  await screen.findByText('Processing documents...');
});
