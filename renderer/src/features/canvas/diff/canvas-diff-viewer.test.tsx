// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import { beforeEach, test, vi } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { CanvasDiffViewer } from './canvas-diff-viewer.tsx';
import { extractDiffItems } from './diff-items.ts';

vi.mock('./diff-items.ts', async (original) => {
  const { extractDiffItems } = await original<typeof import('./diff-items.ts')>();
  return { extractDiffItems: vi.fn(extractDiffItems) };
});

beforeEach(() => openTestPage('en'));

test('an error is shown if a comparison fails, and it is tried again the next time', async () => {
  vi.mocked(extractDiffItems).mockRejectedValueOnce(new Error('out of memory'));
  const comparison = <CanvasDiffViewer beforeContent="<p>one</p>" afterContent="<p>two</p>" />;
  const { unmount } = render(comparison);
  await screen.findByText('Failed to load version content');
  unmount();
  render(comparison);
  await screen.findByText('Changed 1');
});
