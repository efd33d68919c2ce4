// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { composers } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { keepDrafts } from './keep-drafts.ts';

test('a question that was typed, its documents included, is there after the page was loaded anew', () => {
  const typed = [
    ['Compare ', { path: 'plans/a.pdf', isFolder: false }, ' with the offer'],
    ['and sum it up'],
  ];
  const endPage = keepDrafts();
  composers.home.setDocument(typed);
  endPage();
  composers.home.reset();

  const endNextPage = keepDrafts();
  expect(pageStore.get(composers.home.documentAtom)).toEqual(typed);
  composers.home.reset();
  endNextPage();
  keepDrafts()();
  expect(pageStore.get(composers.home.userInputAtom)).toBe('');
});
