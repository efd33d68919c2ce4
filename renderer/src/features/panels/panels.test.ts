/*
 * Drives the panel store through its exported operations and reads the outcome back from the
 * derived atoms. Every change also removes a guide that is no longer of use and fills an empty
 * main pane from the second one, so many cases check what this does to the tabs, the front and the
 * focus. The store is shared by all cases and is therefore emptied before each.
 */
import { beforeEach, expect, test } from 'vitest';
import { pageStore } from '#renderer/shared/page-store.ts';
import {
  activePanelAtom,
  activePanelIdAtom,
  asType,
  clearPanels,
  closePanel,
  filePanel,
  focusedPaneAtom,
  isSplitViewAtom,
  mainPanelIdsAtom,
  movePanelToPane,
  openPanel,
  openPanelInPane,
  SPLIT_GUIDE_PANEL_ID,
  setActivePanel,
  splitMainPaneFromDraggedPanel,
  splitMainPaneWithPanel,
  subPanelIdsAtom,
  updatePanel,
  visiblePanelIdsAtom,
} from './panels.ts';

const open = (...paths: string[]) => paths.forEach((path) => void openPanel(filePanel(path)));

function tabs() {
  return {
    main: pageStore.get(mainPanelIdsAtom).join(),
    sub: pageStore.get(subPanelIdsAtom).join(),
    visible: pageStore.get(visiblePanelIdsAtom).join(),
    focused: pageStore.get(focusedPaneAtom),
  };
}

beforeEach(() => clearPanels());

test('a file opens once, behind the active tab, and comes to the front where it is', () => {
  open('a', 'b', 'c');
  setActivePanel('a');
  // d goes right behind the active a, not to the end; c is open already and only comes to the
  // front.
  open('d', 'c');
  expect(tabs()).toEqual({ main: 'a,d,b,c', sub: '', visible: 'c', focused: 'main' });
  openPanelInPane({ panel: filePanel('e'), targetPane: 'sub' });
  // The focus is on the second pane by now, yet b comes up in the main one, where it is.
  open('b');
  expect(tabs()).toEqual({ main: 'a,d,b,c', sub: 'e', visible: 'b,e', focused: 'main' });
});

test('an open panel keeps what it holds, unless whoever opens it again replaces that', () => {
  open('a');
  updatePanel(filePanel('a'), { preferParsedText: true });
  open('a');
  const holds = () => asType('file', pageStore.get(activePanelAtom))?.preferParsedText;
  expect(holds()).toBe(true);
  openPanelInPane({ panel: filePanel('a'), targetPane: 'main', replacesState: true });
  expect(holds()).toBeUndefined();
});

test('a closed tab leaves the front to its neighbour', () => {
  open('a', 'b', 'c');
  setActivePanel('b');
  closePanel('b');
  // c has moved up to the index that b left. Closing c next finds nothing at its index and falls
  // back to the last tab, a.
  expect(pageStore.get(activePanelIdAtom)).toBe('c');
  closePanel('c');
  closePanel('a');
  expect(pageStore.get(activePanelIdAtom)).toBeNull();
});

test.each([
  ['right', () => splitMainPaneWithPanel(filePanel('b')), { main: 'a,c', sub: 'b', focused: 'sub' }],
  ['left', () => splitMainPaneFromDraggedPanel('b'), { main: 'b', sub: 'a,c', focused: 'main' }],
])('a tab splits its pane to the %s', (_side, split, expected) => {
  open('a', 'b', 'c');
  split();
  expect(tabs()).toMatchObject(expected);
});

test('a single tab has nothing to split off', () => {
  open('a');
  // Main would be left empty, so the second pane with a in it becomes the main one again.
  splitMainPaneWithPanel(filePanel('a'));
  expect(tabs()).toEqual({ main: 'a', sub: '', visible: 'a', focused: 'main' });
});

test('the split ends with the last tab of either side', () => {
  open('a', 'b');
  movePanelToPane({ panelId: 'b', targetPane: 'sub' });
  expect(pageStore.get(isSplitViewAtom)).toBe(true);
  // b, alone in the second pane, moves over to main, and the focus goes with it.
  closePanel('a');
  expect(tabs()).toEqual({ main: 'b', sub: '', visible: 'b', focused: 'main' });
});

test('the guide to the split leaves as soon as it is not needed', () => {
  const guide = { id: SPLIT_GUIDE_PANEL_ID, type: 'split-guide', label: 'Guide' } as const;
  open('a');
  openPanelInPane({ panel: guide, targetPane: 'sub' });
  // Opening the guide put the focus on the second pane, so b lands beside it there, and two tabs
  // make the guide leave.
  open('b');
  expect(tabs()).toMatchObject({ main: 'a', sub: 'b' });
  closePanel('b');
  openPanelInPane({ panel: guide, targetPane: 'sub' });
  // The guide is removed before an empty main pane is filled; in the other order it would become
  // the only tab of main.
  closePanel('a');
  expect(tabs()).toMatchObject({ main: '', sub: '' });
});

test('a tab moves to the place where it was dropped', () => {
  open('a', 'b', 'c');
  openPanelInPane({ panel: filePanel('d'), targetPane: 'sub' });
  // The index counts within the target pane: 1 is the place before b.
  movePanelToPane({ panelId: 'd', targetPane: 'main', targetIndex: 1 });
  expect(tabs().main).toBe('a,d,b,c');
});
