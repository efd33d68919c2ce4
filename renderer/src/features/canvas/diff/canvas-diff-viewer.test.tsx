// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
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

test('items of numbered lists have their numbers, and each page those of its version', async () => {
  const list = (...items: string[]) =>
    `<ol start="3">${items.map((item) => `<li>${item}</li>`).join('')}</ol>`;
  const [before, after] = [list('one', 'two'), `<ul><li>zero</li></ul>${list('new', 'one', 'two')}`];
  render(<CanvasDiffViewer beforeContent={before} afterContent={after} layout="split" />);
  await screen.findByText('zero');
  const numbers = screen
    .getAllByText(/one|two|zero/)
    .map((item) => `${item.parentElement?.getAttribute('start') ?? '•'} ${item.textContent}`);
  expect(numbers).toEqual(['3 one', '4 two', '• zero', '4 one', '5 two']);
});
