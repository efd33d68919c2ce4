// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { getDefaultStore } from 'jotai';
import { beforeEach, expect, test, vi } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { OnboardingSurvey } from './onboarding-survey.tsx';
import { surveyStore } from './store.ts';

const store = getDefaultStore();
const step = () => store.get(surveyStore.currentStepAtom);
const answers = () => store.get(surveyStore.onboardingDataAtom);
const fetchStub = vi.fn<typeof fetch>();
let user: ReturnType<typeof userEvent.setup>;

beforeEach(async () => {
  await openTestPage();
  vi.mocked(window.torvan.auth.onLoginSuccess).mockResolvedValue({ ok: true, data: { next: 'application' } });
  vi.stubGlobal('fetch', fetchStub.mockReset());
  store.set(surveyStore.resetOnboardingAction);
  user = userEvent.setup();
  render(<OnboardingSurvey />);
});

/** Every step answered, and the first one shown again. */
function answerEverything(): void {
  const filled = { companyName: ' ', companySize: '1-10', phone: '010-1234-5678' } as const;
  act(() =>
    store.set(surveyStore.updateDataAction, { role: 'finance', jtbd: 'draft', channel: 'blog', ...filled }),
  );
}

const sentSurveys = () => fetchStub.mock.calls.map(([, init]) => JSON.parse(String(init?.body)));

test('the whole survey by keyboard', async () => {
  fetchStub.mockImplementation(async () => new Response(null, { status: 204 }));
  await user.keyboard('{Enter}');
  expect(step()).toBe('role');
  await user.keyboard('{ArrowUp} {Enter}');
  expect(step()).toBe('role');
  await user.keyboard('Librarian{Enter}');
  await user.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await user.keyboard('Torvan{Tab}{ArrowRight}{Enter}0212345678{Enter}');
  await user.keyboard('{ArrowDown}{Enter}');
  await waitFor(() => expect(window.torvan.auth.onLoginSuccess).toHaveBeenCalledOnce());
  expect(sentSurveys()).toEqual([
    { survey_subject_text: 'role', survey_selections: { etc: ' Librarian' } },
    { survey_subject_text: 'jtbd', survey_selections: { value: 'summary' } },
    {
      survey_subject_text: 'profile',
      survey_selections: { companyName: 'Torvan', companySize: '1-10', phone: '02-1234-5678' },
    },
    { survey_subject_text: 'channel', survey_selections: { value: 'blog' } },
  ]);
});

test.each(['the page', 'an option', 'the next button'])('Enter on %s leads one step on', async (place) => {
  answerEverything();
  const focused = {
    'an option': screen.getByRole('radio', { checked: true }),
    'the next button': nextButton(),
  }[place];
  act(() => (focused ? focused.focus() : (document.activeElement as HTMLElement).blur()));
  await user.keyboard('{Enter}');
  expect(step()).toBe('jtbd');
});

test('Enter leads on although the screen does not show yet what the arrow key before it has chosen', () => {
  act(() => {
    for (const key of ['ArrowDown', 'Enter']) {
      const keys = { key, bubbles: true, cancelable: true };
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', keys));
    }
  });
  expect(step()).toBe('jtbd');
});

test('Enter that an input method needs, or that is held down, leads nowhere', () => {
  answerEverything();
  act(() => (document.activeElement as HTMLElement).blur());
  fireEvent.keyDown(document.body, { key: 'Enter', isComposing: true });
  fireEvent.keyDown(document.body, { key: 'Enter', repeat: true });
  expect(step()).toBe('role');
});

test('choosing another role forgets the own words', async () => {
  await user.keyboard('{ArrowUp}Librarian');
  await user.click(screen.getAllByRole('radio')[0] as HTMLElement);
  expect(answers()).toMatchObject({ role: 'finance', roleEtc: '' });
});

test('a number keeps its cursor while it is corrected in the middle', async () => {
  answerEverything();
  act(() => store.set(surveyStore.currentStepAtom, 'profile'));
  const phone = screen.getByDisplayValue<HTMLInputElement>('010-1234-5678');
  await user.type(phone, '{Backspace}9', { initialSelectionStart: 6, initialSelectionEnd: 6 });
  expect([phone.value, phone.selectionStart]).toEqual(['010-1934-5678', 6]);
});

test('a pasted number keeps its digits, however it is written', async () => {
  answerEverything();
  act(() => store.set(surveyStore.currentStepAtom, 'profile'));
  const phone = screen.getByDisplayValue<HTMLInputElement>('010-1234-5678');
  await user.clear(phone);
  await user.paste('(010) 9876 - 5432');
  expect(phone.value).toBe('010-9876-5432');
});

test('lost records keep nobody out, and a failed completion can be repeated once at a time', async () => {
  fetchStub.mockRejectedValue(new TypeError('offline'));
  let fail: (answer: { ok: false; error: string }) => void = () => {};
  vi.mocked(window.torvan.auth.onLoginSuccess).mockReturnValueOnce(
    new Promise((resolve) => {
      fail = resolve;
    }),
  );
  answerEverything();
  act(() => store.set(surveyStore.currentStepAtom, 'channel'));
  await user.dblClick(nextButton());
  await waitFor(() => expect(window.torvan.auth.onLoginSuccess).toHaveBeenCalledOnce());
  expect(sentSurveys()).toHaveLength(4);

  await act(async () => fail({ ok: false, error: 'vault is locked' }));
  expect(answers().channel).toBe('blog');
  await user.click(nextButton());
  await waitFor(() => expect(answers().channel).toBeNull());
  expect(window.torvan.auth.onLoginSuccess).toHaveBeenCalledTimes(2);
});

function nextButton(): HTMLButtonElement {
  const button = document.querySelector<HTMLButtonElement>('button[type="submit"]');
  if (!button) throw new Error('No step is shown');
  return button;
}
