/*
 * Runs both drop handlers against the page's panel store and compares the panes as text, main
 * before the bar and sub behind it. Each case starts with a and b in a single pane; the second
 * table first opens c in a second one.
 */
import { beforeEach, expect, test } from 'vitest';
import { pageStore } from '#renderer/shared/page-store.ts';
import {
  clearPanels,
  filePanel,
  mainPanelIdsAtom,
  openPanel,
  openPanelInPane,
  subPanelIdsAtom,
} from '../panels.ts';
import { handleNativeFileDrop, handlePanelDrop } from './place-drop.ts';

const tabs = () => [mainPanelIdsAtom, subPanelIdsAtom].map((ids) => pageStore.get(ids).join()).join(' | ');

beforeEach(() => {
  // The store outlives a case, so tabs of the one before would still be there.
  clearPanels();
  openPanel(filePanel('a'));
  openPanel(filePanel('b'));
});

test.each([
  ['a new file on the left half', () => handleNativeFileDrop('new', 'main'), 'new | a,b'],
  ['a new file on the right half', () => handleNativeFileDrop('new', 'sub'), 'a,b | new'],
  ['an open file on the left half', () => handleNativeFileDrop('a', 'main'), 'a | b'],
  ['an open file on the right half', () => handleNativeFileDrop('a', 'sub'), 'b | a'],
  ['a tab on the left half', () => handlePanelDrop('b', 'main'), 'b | a'],
  ['a tab on the right half', () => handlePanelDrop('b', 'sub'), 'a | b'],
  ['a tab that has closed meanwhile', () => handlePanelDrop('gone', 'sub'), 'a,b | '],
])('%s of a single pane', (_case, drop, expected) => {
  drop();
  expect(tabs()).toBe(expected);
});

// Moving c to main empties the second pane, which ends the split. A tab dropped on its own pane
// changes nothing here, since there is no single pane to split.
test.each([
  ['a new file', () => handleNativeFileDrop('new', 'main'), 'a,b,new | c'],
  ['a file of the other pane', () => handleNativeFileDrop('c', 'main'), 'a,b,c | '],
  ['a tab of the same pane', () => handlePanelDrop('a', 'main'), 'a,b | c'],
])('%s on one of two panes', (_case, drop, expected) => {
  openPanelInPane({ panel: filePanel('c'), targetPane: 'sub' });
  drop();
  expect(tabs()).toBe(expected);
});
