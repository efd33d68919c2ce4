// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { isSettingsOpenAtom } from '#renderer/features/layout/is-settings-open.ts';
import {
  localJobProgressAtom,
  md5ToDocumentAtom,
  syncablePathsAtom,
  totalFileCountAtom,
} from '#renderer/features/project/documents.ts';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { ProjectSections } from './project-sections.tsx';

test('what is said of the notice at the end leads to its setting', async () => {
  await openTestPage('en');
  pageStore.set(projectPathAtom, '/papers');
  pageStore.set(totalFileCountAtom, 1);
  pageStore.set(syncablePathsAtom, new Set(['a.pdf']));
  pageStore.set(localJobProgressAtom, new Map([['a.pdf', 'uploading']]));
  pageStore.set(md5ToDocumentAtom, new Map());
  render(<ProjectSections />);
  (await screen.findByRole('button', { name: 'Notification settings' })).click();
  expect(pageStore.get(isSettingsOpenAtom)).toBe(true);
});
