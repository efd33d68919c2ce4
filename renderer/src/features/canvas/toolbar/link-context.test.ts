// @vitest-environment jsdom
import { Editor } from '@tiptap/core';
import { afterEach, expect, test } from 'vitest';
import { canvasExtensions } from '../model/extensions.ts';
import { getLinkContext, normaliseLinkUrl } from './link-context.ts';

const editor = new Editor({
  element: document.createElement('div'),
  extensions: canvasExtensions,
  content: '<p>see <a href="https://a.example">the <b>plan</b></a> soon</p>',
});
afterEach(() => editor.commands.setTextSelection(1));

test.each([
  [
    'the caret in a link',
    7,
    7,
    { isLinked: true, isEmpty: false, from: 5, to: 13, selectedText: 'the plan' },
  ],
  ['a word of a link', 5, 8, { isLinked: true, selectedText: 'the plan', linkUrl: 'https://a.example' }],
  ['more than a link', 5, 16, { isLinked: false, selectedText: 'the plan so', linkUrl: '' }],
  ['the caret elsewhere', 2, 2, { isLinked: false, isEmpty: true, selectedText: '' }],
])('%s', (_case, from, to, expected) => {
  editor.commands.setTextSelection({ from, to });
  expect(getLinkContext(editor)).toMatchObject(expected);
});

test.each([
  [' a.example/b ', 'https://a.example/b'],
  ['mailto:a@b.example', 'mailto:a@b.example'],
  ['  ', ''],
])('the address "%s" becomes "%s"', (typed, url) => {
  expect(normaliseLinkUrl(typed)).toBe(url);
});
