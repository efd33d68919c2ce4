// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { userApi } from '#renderer/shared/account/user-api.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { chooseModel, defaultModelChoiceAtom, viewedModelAtom } from './model-choice.ts';
import { startModelChoiceSanitizer } from './model-choice-sanitizer.ts';

const list = (...ids: string[]) =>
  queryClient.setQueryData(['models'], { models: ids.map((id) => ({ id, name: id })) });
const choices = () => [pageStore.get(defaultModelChoiceAtom), pageStore.get(viewedModelAtom)];

beforeEach(() => {
  queryClient.clear();
  pageStore.set(viewingChatIdAtom, '1');
  chooseModel('1', 'old');
});

test('chosen models that no longer exist are cleared, once the models and the user are known', () => {
  const stop = startModelChoiceSanitizer();
  expect(startModelChoiceSanitizer()).toBe(stop);
  list('new');
  expect(choices()).toEqual(['old', 'old']);
  queryClient.setQueryData(userApi.QUERY_KEY, { id: 1 });
  expect(choices()).toEqual([null, null]);
  chooseModel('1', 'new');
  expect(choices()).toEqual(['new', 'new']);
  stop();
  list('newer');
  expect(choices()).toEqual(['new', 'new']);
});
