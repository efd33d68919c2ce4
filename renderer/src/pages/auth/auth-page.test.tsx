// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { getDefaultStore } from 'jotai';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { TestBridge } from '#renderer/shared/testing/test-bridge.ts';
import type { NextStep } from '#shared/ipc/namespaces/auth.ts';
import type { User } from '#shared/service-api/accounts.ts';
import { authPageAtoms } from './auth-atoms.ts';
import { AuthPage } from './auth-page.tsx';

const mina: User = { id: 1, email: 'mina@torvan.example', username: 'Mina', is_email_verified: true };
const fetchStub = vi.fn<typeof fetch>();
let emit: TestBridge['emit'];
let user: ReturnType<typeof userEvent.setup>;

beforeEach(async () => {
  ({ emit } = await openTestPage());
  vi.spyOn(toast, 'error');
  vi.stubGlobal('fetch', fetchStub.mockReset());
  getDefaultStore().set(authPageAtoms.pageAtom, 'welcome');
  getDefaultStore().set(authPageAtoms.signupDataAtom, null);
  getDefaultStore().set(authPageAtoms.verifiedEmailAtom, '');
  user = userEvent.setup();
  vi.mocked(window.torvan.auth.resumeSignIn).mockResolvedValue(ok({ next: 'login' }));
  render(<AuthPage />);
  await screen.findByRole('button', { name: i18next.t('auth:loginOrSignup') });
});

const ok = <Data,>(data: Data) => ({ ok: true, data }) as const;
const failed = (error: string, code?: string) => ({ ok: false, error, code }) as const;
const heading = () => screen.getByRole('heading', { level: 1 }).textContent;

/** From the first screen on, with the keyboard alone. */
const signIn = () => user.keyboard('{Enter} mina@torvan.example {Tab}passphrase {Enter}');

function acceptSignIn(step: NextStep = { next: 'application' }): void {
  vi.mocked(window.torvan.auth.login).mockResolvedValue(ok(mina));
  vi.mocked(window.torvan.auth.onLoginSuccess).mockResolvedValue(ok(step));
}

test('credentials go as typed, and the sign-in is completed', async () => {
  acceptSignIn();
  await signIn();
  await vi.waitFor(() => expect(window.torvan.auth.onLoginSuccess).toHaveBeenCalledOnce());
  expect(window.torvan.auth.login).toHaveBeenCalledExactlyOnceWith({
    email: ' mina@torvan.example ',
    password: 'passphrase ',
  });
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
  ['login', failed('서비스에 연결할 수 없습니다.'), '서비스에 연결할 수 없습니다.'],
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

test('whoever signed in with a temporary password sets a new one', async () => {
  const { auth } = window.torvan;
  vi.mocked(auth.changeTemporaryPassword).mockResolvedValueOnce(failed('unfit', 'API:HTTP:422'));
  vi.mocked(auth.changeTemporaryPassword).mockResolvedValue(ok(undefined));
  acceptSignIn({ next: 'newPassword', min: 8, max: 64 });
  await signIn();
  const t = i18next.getFixedT(null, 'auth', 'changeTemporaryPassword');
  expect(heading()).toBe(t('title'));
  const submit = screen.getByRole<HTMLButtonElement>('button', { name: t('submit') });
  const texts = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent);

  // Nobody is corrected while they type.
  await user.keyboard('short');
  expect(texts()).toEqual([]);
  await user.tab();
  expect(texts()).toEqual([t('invalidLength', { min: 8, max: 64 })]);
  await user.tab({ shift: true });
  await user.keyboard('{End}한');
  expect(texts()).toEqual([t('invalidCharacters')]);
  await user.keyboard('{Backspace} but longer{Tab}short but');
  expect([texts(), submit.disabled]).toEqual([[], true]);
  await user.keyboard('x');
  expect(texts()).toEqual([t('mismatch')]);
  await user.keyboard('{Backspace} longer{Enter}');
  expect(texts()).toEqual([t('invalidNewPassword', { min: 8, max: 64 })]);
  acceptSignIn();
  await user.keyboard('{Enter}');
  expect(auth.changeTemporaryPassword).toHaveBeenLastCalledWith('short but longer');
  expect(auth.onLoginSuccess).toHaveBeenCalledTimes(2);
});

test('an account that owes the survey answers it here', async () => {
  acceptSignIn({ next: 'survey' });
  await signIn();
  expect(screen.getByRole('radiogroup')).toBeDefined();
});

test('a start without the service says so, and goes on by itself', async () => {
  cleanup();
  queryClient.clear();
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const resume = vi.mocked(window.torvan.auth.resumeSignIn).mockReset();
  resume.mockResolvedValueOnce(failed('down', 'APIClient:Network'));
  resume.mockResolvedValueOnce(failed('down', 'API:HTTP:503'));
  resume.mockResolvedValue(ok({ next: 'survey' }));
  render(<AuthPage />);
  for (const text of ['noConnection', 'serviceFailing'] as const) {
    await screen.findByText(i18next.t(`errors:${text}`));
    await act(() => vi.advanceTimersByTimeAsync(3000));
  }
  expect(screen.getByRole('radiogroup')).toBeDefined();
  vi.useRealTimers();
});

test('an unconfirmed address is waited for; its confirmation leads back to the sign-in', async () => {
  getDefaultStore().set(authPageAtoms.signupDataAtom, { email: 'other@torvan.example', username: '' });
  acceptSignIn({ next: 'emailVerification', email: mina.email });
  await signIn();
  expect(screen.getByText(mina.email)).toBeDefined();
  // No mail has been sent yet.
  expect(screen.queryByText(i18next.t('auth:emailVerificationDescription2'), { exact: false })).toBeNull();
  fetchStub.mockResolvedValueOnce(new Response(null, { status: 204 }));
  await user.click(screen.getByRole('button', { name: i18next.t('auth:resendEmail') }));
  await screen.findByText(i18next.t('auth:emailVerificationDescription2'), { exact: false });

  act(() => emit('auth', 'emailVerificationSuccess'));
  // Any website can send this link, so that it proves nothing.
  const dialog = screen.getByRole('dialog').textContent;
  expect(dialog).toContain(i18next.t('auth:verificationLinkOpened'));
  expect(dialog).not.toContain(i18next.t('auth:verificationSuccess'));
  await user.keyboard('{Enter}');
  const password = screen.getByLabelText(i18next.t('auth:password'), { selector: 'input' });
  await vi.waitFor(() => expect(document.activeElement).toBe(password));
  expect(heading()).toBe(i18next.t('auth:login'));
  // They have just said who they are.
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe(mina.email);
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

test('a double click on one screen does nothing on the next', async () => {
  await user.click(screen.getByRole('button', { name: i18next.t('auth:loginOrSignup') }));
  const resetPassword = screen.getByRole('button', { name: i18next.t('auth:resetPassword') });
  for (const press of [fireEvent.mouseDown, fireEvent.click]) press(resetPassword, { detail: 2 });
  expect(heading()).toBe(i18next.t('auth:login'));
  await user.click(resetPassword);
  expect(heading()).toBe(i18next.t('auth:resetPassword'));
});

test('a password that has become long enough is no longer called too short', async () => {
  act(() => getDefaultStore().set(authPageAtoms.pageAtom, 'signup'));
  await user.keyboard('{Tab}{Tab}short{Tab}');
  expect(screen.getByRole('alert').textContent).toBe(i18next.t('validation:password.min', { min: 8 }));
  await user.keyboard('{Shift>}{Tab}{/Shift}long enough by now');
  expect(screen.queryByRole('alert')).toBeNull();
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
