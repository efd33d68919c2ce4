// @vitest-environment jsdom
import { render, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, test, vi } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { PathLineEnd } from '../../path-line-end.ts';
import type { PdfView, PdfViewState } from '../pdf-view.ts';
import { PdfToolbar } from './pdf-toolbar.tsx';

beforeEach(async () => {
  await openTestPage('en');
});

test('the page on view stands in the path line, where another number leads on', async () => {
  const state: PdfViewState = {
    pageNumber: 2,
    pagesCount: 30,
    scale: 1,
    scaleValue: 'auto',
    rotation: 0,
    scrolling: 'vertical',
    spread: 'none',
    cursorTool: 'select',
    matches: { current: 0, total: 0 },
  };
  const goTo = vi.fn();
  const view = { container: document.body, subscribe: () => () => {}, getState: () => state, goTo };
  const lineEnd = document.body.appendChild(document.createElement('div'));
  render(
    <PathLineEnd value={lineEnd}>
      <PdfToolbar
        view={view as unknown as PdfView}
        fileName="a.pdf"
        showsThumbnails={false}
        onToggleThumbnails={vi.fn()}
      />
    </PathLineEnd>,
  );
  const user = userEvent.setup();
  await user.type(within(lineEnd).getByRole('textbox', { name: 'Page number' }), '17{Enter}');
  expect(goTo).toHaveBeenLastCalledWith(17);

  // The tools are one stop of the Tab key; arrows lead on among them.
  screen.getByRole('button', { name: 'Page thumbnails' }).focus();
  await user.keyboard('{ArrowRight}');
  expect(screen.getByRole('button', { name: 'Find in document' })).toBe(document.activeElement);
});
