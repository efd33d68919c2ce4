// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { readPassage, useSelectedText } from './use-selected-text.ts';

test('a selected passage comes with the text around it, also from a frame', () => {
  document.body.innerHTML =
    '<p>outside</p><main><p>Up to 90.</p><p>Ask <b>first</b>.</p><iframe></iframe></main><aside>outside</aside>';
  const content = document.querySelector('main');
  const { result } = renderHook(() => useSelectedText(content));
  const select = (page: Document, selector: string) =>
    act(() => {
      const element = page.querySelector(selector) as Element;
      page.getSelection()?.selectAllChildren(element);
      page.dispatchEvent(new Event('selectionchange'));
    });

  select(document, 'b');
  expect(result.current).toBe('first');
  expect(readPassage(content)).toEqual({
    kind: 'passage',
    text: 'first',
    before: 'Up to 90.Ask ',
    after: '.',
  });
  select(document, 'p');
  expect([result.current, readPassage(content)]).toEqual(['', undefined]);

  // As after a triple click on the last paragraph.
  const range = document.createRange();
  range.setStart(document.querySelector('b') as Element, 0);
  range.setEnd(document.querySelector('aside') as Element, 0);
  act(() => {
    getSelection()?.removeAllRanges();
    getSelection()?.addRange(range);
    document.dispatchEvent(new Event('selectionchange'));
  });
  expect([result.current, readPassage(content)?.text]).toEqual(['first.', 'first.']);
  getSelection()?.removeAllRanges();

  const page = document.querySelector('iframe')?.contentDocument as Document;
  page.body.innerHTML = '<h1>Rules</h1><p>By rail.</p>';
  select(page, 'p');
  expect(result.current).toBe('By rail.');
  expect(readPassage(content)).toEqual({ kind: 'passage', text: 'By rail.', before: 'Rules', after: '' });
});
