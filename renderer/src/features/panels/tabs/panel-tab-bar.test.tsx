// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { beforeEach, expect, test, vi } from 'vitest';
import '#renderer/pages/workspace/frame/panel-kinds.ts';
import { mouseEventsEnabledAtom } from '#renderer/features/panels/use-mouse-events-block.ts';
import { openEvidence } from '#renderer/features/viewers/evidence/evidence-panel.tsx';
import { PaneArea } from '#renderer/pages/workspace/main/pane-area.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import {
  clearPanels,
  filePanel,
  mainPanelIdsAtom,
  openPanel,
  openPanelInPane,
  SPLIT_GUIDE_PANEL_ID,
  subPanelIdsAtom,
} from '../panels.ts';
import { PanelTabBar } from './panel-tab-bar.tsx';

const tabs = () => [mainPanelIdsAtom, subPanelIdsAtom].map((ids) => pageStore.get(ids).join()).join(' | ');
const zones = () => [...document.querySelectorAll('[data-area]')];
const dataTransfer = { types: [], setData: () => {}, setDragImage: () => {} };

beforeEach(async () => {
  await openTestPage('en');
  clearPanels();
  for (const name of ['a', 'b']) openPanel(filePanel(name));
});

function dragTab(name: string, findTarget: () => Element | undefined): void {
  const tab = screen.getByRole('tab', { name });
  fireEvent.dragStart(tab, { dataTransfer });
  expect(pageStore.get(mouseEventsEnabledAtom)).toBe(false);
  const target = findTarget();
  if (target) {
    fireEvent.dragOver(target, { dataTransfer });
    fireEvent.drop(target, { dataTransfer });
  }
  // A tab that has gone to the other pane never hears of the end.
  if (tab.isConnected) fireEvent.dragEnd(tab);
  expect(pageStore.get(mouseEventsEnabledAtom)).toBe(true);
  expect(zones()).toEqual([]);
}

test('a tab splits its pane, moves over and comes back', () => {
  render(<PaneArea />);
  dragTab('a', () => undefined);
  expect(tabs()).toBe('a,b | ');
  dragTab('a', () => zones()[0]);
  expect(tabs()).toBe('a | b');
  act(() => openPanelInPane({ panel: filePanel('c'), targetPane: 'sub' }));
  dragTab('c', () => zones()[0]);
  expect(tabs()).toBe('a,c | b');
  dragTab('c', () => screen.getAllByRole('tablist')[1]);
  expect(tabs()).toBe('a | b,c');
});

test('a wheel that turns one way only reaches the tabs out of sight', () => {
  render(<PaneArea />);
  const strip = screen.getByRole('tablist');
  fireEvent.wheel(strip, { deltaY: 40 });
  expect(strip.scrollLeft).toBe(40);
});

test('a tab that is dragged to the end of the strip scrolls it', async () => {
  render(<PaneArea />);
  const strip = screen.getByRole('tablist');
  strip.getBoundingClientRect = () => new DOMRect(0, 0, 300, 44);
  Object.defineProperties(strip, { clientWidth: { value: 300 }, scrollWidth: { value: 900 } });
  fireEvent.dragStart(screen.getByRole('tab', { name: 'a' }), { dataTransfer });
  const dragOver = new MouseEvent('dragover', { bubbles: true, clientX: 290 });
  fireEvent(strip, Object.assign(dragOver, { dataTransfer }));
  await waitFor(() => expect(strip.scrollLeft).toBeGreaterThan(0));
});

test('the active tab comes into view', () => {
  const show = vi.spyOn(Element.prototype, 'scrollIntoView');
  render(<PaneArea />);
  fireEvent.click(screen.getByRole('tab', { name: 'a' }));
  expect(show.mock.contexts.map((tab) => (tab as HTMLElement).dataset.tab)).toEqual(['b', 'a']);
});

test('what is there once only is called by its name in the language of the moment', async () => {
  openPanelInPane({ panel: { id: SPLIT_GUIDE_PANEL_ID, type: 'split-guide' }, targetPane: 'sub' });
  render(<PaneArea />);
  screen.getByRole('tab', { name: 'Split View Guide' });
  await act(() => i18next.changeLanguage('ko'));
  screen.getByRole('tab', { name: '스플릿뷰 안내' });
});

test('the tabs of references with the same number tell which is which', () => {
  const open = (id: string, conversationId: string, title: string, quote: string) => {
    const citation: Citation = {
      ref_id: id,
      chunk_id: id,
      document_id: 1,
      page_number: 1,
      highlight_strategy: 'page_text',
      highlight_quotes: [quote],
      highlight_regions: [],
    };
    openEvidence({ conversationId, title, citation, number: '1', click: id });
  };
  clearPanels();
  // Without the contents, which load later.
  render(<PanelTabBar pane="main" contentId="content" />);
  const names = () => screen.getAllByRole('tab').map((tab) => tab.textContent);
  act(() => open('a', '7', 'Rent', '800 pounds'));
  expect(names()).toEqual(['Evidence 1']);
  act(() => open('b', '8', 'Pets', 'in the garden'));
  expect(names()).toEqual(['Evidence 1 in “Rent”', 'Evidence 1 in “Pets”']);
  act(() => open('c', '7', 'Rent', 'every month'));
  expect(names()).toEqual(['Evidence 1: 800 pounds', 'Evidence 1 in “Pets”', 'Evidence 1: every month']);
});

test('the menu of a tab offers what its pane allows', async () => {
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  render(<PaneArea />);
  const openMenu = (name: string) => fireEvent.contextMenu(screen.getByRole('tab', { name }));
  const offers = (...names: string[]) =>
    names.filter((name) => screen.queryByRole('menuitem', { name })?.ariaDisabled === null);
  const choose = (name: string) => user.click(screen.getByRole('menuitem', { name }));

  openMenu('a');
  expect(offers('Close Others', 'Split Right', 'Move to Left Panel')).toEqual([
    'Close Others',
    'Split Right',
  ]);
  await choose('Split Right');
  expect(tabs()).toBe('b | a');
  openMenu('a');
  expect(offers('Close Others', 'Split Right', 'Move to Left Panel', 'Move to Right Panel')).toEqual([
    'Move to Left Panel',
  ]);
  await choose('Close All');
  expect(tabs()).toBe(' | ');
});

test('a file opens in the pane that was used last', () => {
  openPanelInPane({ panel: filePanel('c'), targetPane: 'sub' });
  const { container } = render(<PaneArea />);
  fireEvent.mouseDown(container.querySelector('[data-workspace-pane="main"]') as Element);
  openPanel(filePanel('d'));
  expect(tabs()).toBe('a,b,d | c');
});
