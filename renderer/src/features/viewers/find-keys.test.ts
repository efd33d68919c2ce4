// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import '#renderer/shared/testing/missing-features.ts';
import { listenToFindKeys } from './find-keys.ts';

test.each([
  ['in the focused pane', 'true', '#viewer', { ctrlKey: true }, true],
  ['beside it, with nobody writing', 'true', 'main', { metaKey: true }, true],
  ['in the other pane', 'false', '#viewer', { ctrlKey: true }, false],
  ['in a dialog of its own', 'true', '#search', { ctrlKey: true }, true],
  ['while somebody writes elsewhere', 'true', '#question', { ctrlKey: true }, false],
  ['with another key held', 'true', '#viewer', { ctrlKey: true, shiftKey: true }, false],
])('Ctrl+F %s', (_where, focused, target, keys, isHeard) => {
  document.body.innerHTML = `<main><div data-workspace-pane data-pane-focused="${focused}"><p id="viewer"></p></div><input id="question"><div class="own"><input id="search"></div></main>`;
  const [openFind, other] = [vi.fn(), vi.fn()];
  const stop = listenToFindKeys(document.querySelector('#viewer') as HTMLElement, openFind, '.own');
  document.body.addEventListener('keydown', other, { once: true });
  document
    .querySelector(target)
    ?.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyF', key: 'ㄹ', bubbles: true, ...keys }));
  stop();
  expect([openFind.mock.calls.length, other.mock.calls.length]).toEqual(isHeard ? [1, 0] : [0, 1]);
});

const pressOn = (target: Element) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyF', ctrlKey: true, bubbles: true }));

test('Ctrl+F is not meant for a document behind another tab', () => {
  document.body.innerHTML = '<div data-workspace-pane data-pane-focused="true"><p></p></div>';
  const viewer = document.querySelector('p') as HTMLElement;
  const openFind = vi.fn();
  const stop = listenToFindKeys(viewer, openFind);
  viewer.checkVisibility = () => false;
  pressOn(document.body);
  expect(openFind).not.toHaveBeenCalled();
  viewer.checkVisibility = () => true;
  pressOn(document.body);
  expect(openFind).toHaveBeenCalledOnce();
  stop();
});

test('outside of panes, Ctrl+F is meant for a document only within it', () => {
  document.body.innerHTML = '<p></p>';
  const viewer = document.querySelector('p') as HTMLElement;
  const openFind = vi.fn();
  const stop = listenToFindKeys(viewer, openFind);
  pressOn(document.body);
  expect(openFind).not.toHaveBeenCalled();
  pressOn(viewer);
  expect(openFind).toHaveBeenCalledOnce();
  stop();
});
