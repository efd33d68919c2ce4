// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { getDefaultStore } from 'jotai';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { PageI18nService } from '#renderer/shared/i18n/page-i18n-service.ts';
import { authPageAtoms } from './auth-atoms.ts';
import { AuthPage } from './auth-page.tsx';
import '#renderer/shared/testing/clean-dom.ts';
import { publishTestBridge } from '#renderer/shared/testing/test-bridge.ts';
import type { User } from '#shared/service-api/accounts.ts';

const mina: User = { id: 1, email: 'mina@torvan.example', username: 'Mina', is_email_verified: true };
const fetchStub = vi.fn<typeof fetch>();
let emit: ReturnType<typeof publishTestBridge>['emit'];
let user: ReturnType<typeof userEvent.setup>;

beforeEach(async () => {
  ({ emit } = publishTestBridge());
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  vi.spyOn(toast, 'error');
  vi.stubGlobal('fetch', fetchStub.mockReset());
  getDefaultStore().set(authPageAtoms.pageAtom, 'welcome');
  getDefaultStore().set(authPageAtoms.signupDataAtom, null);
  await new PageI18nService().init();
  user = userEvent.setup();
  render(<AuthPage />);
});

const ok = <Data,>(data: Data) => ({ ok: true, data }) as const;
const failed = (error: string) => ({ ok: false, error }) as const;
const heading = () => screen.getByRole('heading', { level: 1 }).textContent;

/** From the first screen on, with the keyboard alone. */
const signIn = () => user.keyboard('{Enter} mina@torvan.example {Tab}passphrase {Enter}');

function acceptSignIn(account = mina): void {
  vi.mocked(window.torvan.auth.login).mockResolvedValue(ok(account));
  vi.mocked(window.torvan.auth.getUser).mockResolvedValue(ok(account));
  vi.mocked(window.torvan.survey.getSurveys).mockResolvedValue(ok({ total_count: 4 }));
}

test('credentials go as typed, and the sign-in is completed', async () => {
  acceptSignIn();
  await signIn();
  expect(window.torvan.auth.login).toHaveBeenCalledExactlyOnceWith({
    email: ' mina@torvan.example ',
    password: 'passphrase ',
  });
  expect(window.torvan.auth.onLoginSuccess).toHaveBeenCalledOnce();
});

test('a pasted address leaves the blanks around it behind', async () => {
  acceptSignIn();
  await user.keyboard('{Enter}');
  await user.paste(' mina@torvan.example ');
  await user.keyboard('{Tab}');
  await user.paste(' passphrase');
  await user.keyboard('{Enter}');
  const credentials = { email: 'mina@torvan.example', password: ' passphrase' };
  expect(window.torvan.auth.login).toHaveBeenCalledExactlyOnceWith(credentials);
});

test.each([
  ['login', ok(null), '이메일 또는 비밀번호가 일치하지 않습니다'],
  [
    'login',
    failed('API 요청 실패'),
    '로그인 처리 중 문제가 발생했습니다. 서버 연결을 확인하고 다시 시도해 주세요.',
  ],
  ['getUser', failed('[500] Internal Server Error'), '[500] Internal Server Error'],
  ['getUser', failed(''), '로그인에 실패했습니다'],
  ['onLoginSuccess', failed('no refresh cookie'), '로그인에 실패했습니다'],
] as const)('%s answering %j is told, and the form can be sent again', async (method, answer, text) => {
  acceptSignIn();
  vi.mocked(window.torvan.auth[method] as () => Promise<unknown>).mockResolvedValue(answer);
  await signIn();
  expect(screen.getByRole('alert').textContent).toBe(text);
  expect(document.activeElement).toBe(
    screen.getByLabelText(i18next.t('auth:password'), { selector: 'input' }),
  );
  await user.keyboard('{Enter}');
  expect(window.torvan.auth.login).toHaveBeenCalledTimes(2);
  await user.keyboard('x');
  expect(screen.queryByRole('alert')).toBeNull();
});

test.each([
  ['without an answer', ok({ total_count: 0 }), 0],
  ['whose surveys cannot be listed', failed('[500]'), 1],
  ['whose listing is empty', ok(null as never), 1],
])('an account %s gets in: %j', async (_, listing, completions) => {
  acceptSignIn();
  vi.mocked(window.torvan.survey.getSurveys).mockResolvedValue(listing);
  await signIn();
  expect(window.torvan.auth.onLoginSuccess).toHaveBeenCalledTimes(completions);
  expect(screen.queryByRole('radiogroup') === null).toBe(completions === 1);
});

test('an unconfirmed address is waited for; its confirmation leads back to the sign-in', async () => {
  getDefaultStore().set(authPageAtoms.signupDataAtom, { email: 'other@torvan.example', username: '' });
  acceptSignIn({ ...mina, is_email_verified: false });
  await signIn();
  expect(screen.getByText(mina.email)).toBeDefined();

  act(() => emit('auth', 'emailVerificationSuccess'));
  expect(screen.getByRole('dialog').textContent).toContain(i18next.t('auth:verificationSuccess'));
  await user.keyboard('{Enter}');
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('INPUT'));
  expect(heading()).toBe(i18next.t('auth:login'));
});

test('a Google sign-in ends in the survey, in an error or in the browser', async () => {
  await user.keyboard('{Enter}');
  vi.mocked(window.torvan.auth.startGoogleOAuth).mockResolvedValueOnce(failed('offline'));
  const button = screen.getByRole<HTMLButtonElement>('button', { name: i18next.t('auth:googleOAuth') });
  await user.click(button);
  act(() => emit('auth', 'googleOAuthError', 'REQUEST_EXPIRED'));
  expect(toast.error).toHaveBeenCalledTimes(2);
  expect(button.disabled).toBe(false);

  await user.click(button);
  expect(button.disabled).toBe(true);
  act(() => emit('auth', 'surveyRequired'));
  expect(screen.getByRole('radiogroup')).toBeDefined();
});

test('the sign-up says what is missing, and keeps its values when the address is taken', async () => {
  act(() => getDefaultStore().set(authPageAtoms.pageAtom, 'signup'));
  await user.keyboard('{Tab}{Tab}{Enter}');
  expect(screen.getAllByRole('alert')).toHaveLength(4);
  expect(fetchStub).not.toHaveBeenCalled();

  fetchStub.mockResolvedValueOnce(new Response('{}', { status: 409 }));
  await user.keyboard('mina@torvan.example{Tab}Mina{Tab}passphrase{Tab}passphrase{Enter}');
  await vi.waitFor(() =>
    expect(toast.error).toHaveBeenCalledExactlyOnceWith(i18next.t('auth:emailAlreadyExists')),
  );
  fetchStub.mockResolvedValueOnce(new Response(null, { status: 204 }));
  await user.keyboard('{Enter}');
  expect(heading()).toBe(i18next.t('auth:emailVerification'));
  expect(screen.getByText(mina.email)).toBeDefined();
});

test('the terms open in the browser', async () => {
  act(() => getDefaultStore().set(authPageAtoms.pageAtom, 'signup'));
  await user.click(screen.getByRole('link', { name: i18next.t('auth:termsOfService') }));
  const url = i18next.t('auth:termsOfServiceUrl');
  expect(window.torvan.app.openExternal).toHaveBeenCalledExactlyOnceWith(url);
});

test.each([
  [422, '{}', 'invalidEmailFormat'],
  [400, '{"detail":"This account uses Google login. Please login with Google."}', 'resetPasswordGoogleOnly'],
  [500, '{}', 'resetPasswordFailed'],
] as const)('a password reset that is refused with %i %s', async (status, body, key) => {
  fetchStub.mockResolvedValue(new Response(body, { status }));
  act(() => getDefaultStore().set(authPageAtoms.pageAtom, 'resetPassword'));
  await user.keyboard('mina@torvan.example{Enter}');
  await vi.waitFor(() => expect(toast.error).toHaveBeenCalledExactlyOnceWith(i18next.t(`auth:${key}`)));
});
