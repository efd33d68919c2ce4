// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { emptyAnswer } from '#renderer/features/chat/run/answer.ts';
import { newChatId, requestRun, setRun } from '#renderer/features/chat/run/chat-runs.ts';
import { composers } from '#renderer/features/composer/composer.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { keepDrafts } from './keep-drafts.ts';

const { chatWindow, home } = composers;
const typed = [['Compare ', { path: 'plans/a.pdf', isFolder: false }, ' with the offer'], ['and sum it up']];
const textIn = (composer: typeof home) => pageStore.get(composer.userInputAtom);

/** As when the application ends and starts again, and the project is known a little later. */
function restart(endPage: () => void, projectId: number): () => void {
  endPage();
  pageStore.set(projectIdAtom, null);
  for (const composer of [chatWindow, home]) composer.reset();
  const endNextPage = keepDrafts();
  pageStore.set(projectIdAtom, projectId);
  return endNextPage;
}

beforeEach(() => {
  localStorage.clear();
  pageStore.set(projectIdAtom, 1);
  for (const composer of [chatWindow, home]) composer.reset();
});

test('a question that was typed, its documents included, is there again after a restart, in its own project', () => {
  let endPage = keepDrafts();
  home.setDocument(typed);
  endPage = restart(endPage, 2);
  expect(textIn(home)).toBe('');
  endPage = restart(endPage, 1);
  expect(pageStore.get(home.documentAtom)).toEqual(typed);
  home.reset();
  restart(endPage, 1)();
  expect(textIn(home)).toBe('');
});

test('a question that did not reach the service is there again to be sent', () => {
  const endPage = keepDrafts();
  const run = requestRun({ content: 'When does it end?', files: [], images: [], language: 'en' }, 0);
  setRun(newChatId(1), { ...run, status: 'idle', aiMessage: { ...emptyAnswer, errorType: 'signed_out' } });
  restart(endPage, 1)();
  // The home is on view now.
  expect([textIn(home), textIn(chatWindow)]).toEqual(['When does it end?', '']);
});

test('words that are taken along to another project do not come back in the first one', () => {
  let endPage = keepDrafts();
  home.setDocument(typed);
  pageStore.set(projectIdAtom, 2);
  expect(pageStore.get(home.documentAtom)).toEqual(typed);
  endPage = restart(endPage, 1);
  expect(textIn(home)).toBe('');
  restart(endPage, 2)();
  expect(pageStore.get(home.documentAtom)).toEqual(typed);
});
