// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import { Suspense } from 'react';
import { beforeEach, test, vi } from 'vitest';
import type { Panel } from '#renderer/features/panels/panels.ts';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { canvasPanelKind } from './canvas-panel.tsx';
import { importCanvases } from './open-canvases.ts';

vi.mock('./open-canvases.ts', () => ({
  importCanvases: vi.fn(async () => {}),
  openCanvases: () => ({ loadCanvas() {} }),
}));

beforeEach(() => openTestPage('en'));

test('an error is shown if the code of the editor can’t be loaded, and retrying opens the canvas', async () => {
  vi.mocked(importCanvases).mockRejectedValueOnce(new Error('Failed to fetch dynamically imported module'));
  const { Content } = canvasPanelKind;
  const panel: Panel<'canvas'> = { id: '', type: 'canvas', label: '', canvasId: 7, conversationId: '1' };
  await act(async () =>
    render(
      <ErrorBoundary name="canvas">
        <Suspense>
          <Content panel={panel} pane="main" isFocused mouseEventsEnabled />
        </Suspense>
      </ErrorBoundary>,
    ),
  );
  const again = await screen.findByRole('button', { name: 'Retry' });
  await act(async () => again.click());
  await screen.findByText('Loading canvas...');
});
