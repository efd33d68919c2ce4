// @vitest-environment jsdom
import { fireEvent } from '@testing-library/react';
import { expect, test } from 'vitest';
import { selectAllWithinArea } from './select-all-within-area.ts';

const select = (element: Element | null, key = {}) =>
  fireEvent.keyDown(element as Element, { code: 'KeyA', ctrlKey: true, ...key });

test('"select all" selects only the part of the page that is in use', () => {
  document.body.innerHTML = `
    <main><nav>path</nav><div data-area-content><p>document</p></div></main>
    <aside><p>answer</p><button></button><input value="question"></aside>`;
  const stop = selectAllWithinArea();
  const selected = () => `${getSelection()}`.trim();
  const button = document.querySelector('button');

  expect(select(document.querySelector('input'))).toBe(true);
  expect(select(button, { shiftKey: true })).toBe(true);
  expect(selected()).toBe('');
  expect([select(button), selected()]).toEqual([false, 'answer']);
  // Without a focused element, the last click counts.
  getSelection()?.collapse(document.querySelector('main p')?.firstChild as Node, 2);
  expect([select(document.body), selected()]).toEqual([false, 'document']);
  stop();
  expect(select(button)).toBe(true);
});
