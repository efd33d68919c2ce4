// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import {
  expandLeftSidebar,
  handleResizeWindow,
  leftSidebarWidthAtom,
  rightSidebarWidthAtom,
  showChat,
} from '#renderer/features/layout/layout.ts';
import { filePanel, openPanel } from '#renderer/features/panels/panels.ts';
import { mouseEventsEnabledAtom } from '#renderer/features/panels/use-mouse-events-block.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { LeftSidebarContainer } from './left-sidebar-container.tsx';
import { RightSidebar } from './right-sidebar.tsx';

// Both columns go through the same steps; only the pointer position for a wanted width differs. In
// a window 1600 wide, a width of 390 puts the sidebar's edge at 390 and the chat's at 1600 - 390 =
// 1210.
test.each([
  ['sidebar', leftSidebarWidthAtom, expandLeftSidebar, (width: number) => width],
  ['chat', rightSidebarWidthAtom, showChat, (width: number) => window.innerWidth - width],
])('the %s follows its edge, and opens again as wide as before it was dragged shut', async (...column) => {
  const [name, widthAtom, open, edgeAt] = column;
  await openTestPage('en');
  window.innerWidth = 1600;
  handleResizeWindow();
  // An open document gives the chat something to stand beside; a maximized chat has no handle to
  // drag.
  openPanel(filePanel('a'));
  const width = () => pageStore.get(widthAtom);
  const before = width();
  render(
    <>
      <LeftSidebarContainer>files</LeftSidebarContainer>
      <RightSidebar>chat</RightSidebar>
    </>,
  );
  fireEvent.mouseDown(screen.getByRole('separator', { name: `Resize ${name}` }));
  // The moves are fired on the window, as the pointer leaves the narrow handle during a drag.
  const dragTo = (wanted: number) => fireEvent.mouseMove(window, { clientX: edgeAt(wanted), buttons: 1 });
  dragTo(390);
  expect([width(), pageStore.get(mouseEventsEnabledAtom)]).toEqual([390, false]);
  // A wanted width of 20 shuts the column: its width becomes 0, not 20.
  dragTo(20);
  fireEvent.mouseUp(window);
  expect([width(), pageStore.get(mouseEventsEnabledAtom)]).toEqual([0, true]);
  open();
  // The width from before the drag comes back, not the 390 passed on the way.
  expect(width()).toBe(before);
});
