// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { createStore } from 'jotai';
import { beforeEach, expect, test, vi } from 'vitest';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { AnswerMode, type ModelListing } from '#shared/service-api/conversations.ts';
import { chatSubmissionService } from '../run/asking/chat-submission-service.ts';
import { ModelSelect } from './model-select.tsx';

const rules = { id: 'rules', name: 'Torvan Local', answer_modes: [...AnswerMode.options] };
const other = { id: 'other', name: 'Another model' };

async function show(models: ModelListing['models']) {
  await openTestPage('en');
  queryClient.setQueryData(['models'], { models });
  render(<ModelSelect />, { wrapper: QueryProvider });
}

const choose = async (name: RegExp) => {
  await userEvent.click(screen.getByRole('button'));
  await userEvent.click(screen.getByRole('menuitemradio', { name }));
};

beforeEach(() => pageStore.set(projectIdAtom, 1));

test('a question says how much work its answer is worth, in each conversation as it was chosen there', async () => {
  const send = vi.spyOn(chatSubmissionService, 'send').mockReturnValue();
  const asked = () => {
    chatSubmissionService.ask({ content: 'q', files: [], images: [] });
    return send.mock.lastCall?.[0].question;
  };
  await show([rules, other]);
  act(() => pageStore.set(viewingChatIdAtom, '1'));
  expect(asked()?.answer_mode).toBe('standard');
  await choose(/^Extended ?×2 ?Checks once more/);
  expect(screen.getByRole('button', { name: 'Answer mode: Extended' })).toBeTruthy();
  expect(asked()?.answer_mode).toBe('thorough');
  act(() => pageStore.set(viewingChatIdAtom, '2'));
  await choose(/^Fast/);
  act(() => pageStore.set(viewingChatIdAtom, '1'));
  expect(asked()?.answer_mode).toBe('thorough');

  await choose(/^Another model/);
  expect(screen.getByRole('button', { name: 'Model' }).textContent).toBe('Another model');
  expect(asked()).toMatchObject({ model: 'other' });
  expect(asked()).not.toHaveProperty('answer_mode');
  await choose(/^Torvan Local/);
  expect(asked()?.answer_mode).toBe('thorough');
});

test('new conversations go on as it was chosen last, also after a restart', async () => {
  await show([rules, other]);
  await choose(/^Deep/);
  await choose(/^Torvan Local/);
  vi.resetModules();
  const restarted = await import('./model-choice.ts');
  const { get } = createStore();
  expect([get(restarted.viewedModelAtom), get(restarted.viewedAnswerModeAtom)]).toEqual(['rules', 'deep']);
});

test('where no model has modes, the menu holds models only', async () => {
  await show([other]);
  await userEvent.click(screen.getByRole('button', { name: 'Model' }));
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual(['Another model']);
});
