// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';

import { mouseEventsEnabledAtom } from '#renderer/features/panels/use-mouse-events-block.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { SplitDivider } from './split-divider.tsx';
import { setSplitRatio } from './split-ratio.ts';

const kept = () => localStorage.getItem('splitViewRatio');

beforeEach(async () => {
  await openTestPage('en');
  localStorage.clear();
  setSplitRatio(0.5);
  const container = document.createElement('div');
  container.getBoundingClientRect = () => new DOMRect(100, 0, 1001, 600);
  render(<SplitDivider containerRef={{ current: container }} />);
});

test('the divider follows the pointer, and stays where it is let go', () => {
  const divider = screen.getByRole('separator');
  fireEvent.mouseDown(divider, { clientX: 700 });
  expect(divider.ariaValueNow).toBe('60');
  fireEvent.mouseMove(window, { clientX: 500, buttons: 1 });
  expect([divider.ariaValueNow, kept()]).toEqual(['40', null]);
  fireEvent.mouseUp(window, { clientX: 500 });
  expect(kept()).toBe('0.4');
});

test('a drag that the window interrupts is not kept', () => {
  fireEvent.mouseDown(screen.getByRole('separator'), { clientX: 500 });
  fireEvent.blur(window);
  expect([kept(), pageStore.get(mouseEventsEnabledAtom)]).toEqual([null, true]);
});
