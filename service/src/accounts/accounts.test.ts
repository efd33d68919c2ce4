import { afterAll, beforeAll, expect, test } from 'vitest';
import { User } from '#shared/service-api/accounts.ts';
import { GOOGLE_ONLY_ACCOUNT } from '#shared/service-api/google-only-account.ts';
import { TEMPORARY_PASSWORD_EXPIRED } from '#shared/service-api/temporary-password.ts';
import type { Mail } from '../mails/mailer.ts';
import { DEVELOPER_CODE, startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

const lastMail = async (): Promise<Mail> =>
  (await new TestClient(service).get(`/dev/mails?code=${DEVELOPER_CODE}`)).body.mails[0];

const googlePage = (address: string) => `${address}&code=${DEVELOPER_CODE}`;

/** Opens a page as a browser does and gives the link by which it returns to the application. */
async function returnLink(response: Response | Promise<Response>): Promise<string | undefined> {
  const text = await (await response).text();
  return /href="(torvan:[^"]+)"/.exec(text)?.[1]?.replaceAll('&amp;', '&');
}

function signUp(client: TestClient, receiver_email: string) {
  return client.post('/auth/email/send', {
    receiver_email,
    password: 'long enough',
    username: 'Kim',
    language: 'ko',
  });
}

test('the first account signs in, is known by its cookies alone and signs out', async () => {
  const client = new TestClient(service);
  const { email, password } = service.account;
  expect((await client.get('/users/me')).status).toBe(401);
  expect((await client.post('/auth/login', { email, password: 'wrong' })).status).toBe(401);

  const { body } = await client.post('/auth/login', { email, password });
  expect(body.user).toMatchObject({ email, is_email_verified: true, team_plan: { my_role: 'owner' } });
  expect((await client.get('/users/me')).body).toEqual(User.parse(body.user));
  expect((await client.get('/users/survey')).body).toEqual({ total_count: 1 });

  const cookies = new Map(client.cookies);
  await client.post('/auth/logout');
  expect(client.cookies.size).toBe(0);
  for (const [name, value] of cookies) client.cookies.set(name, value);
  expect((await client.get('/users/me')).status).toBe(401);
});

test('a new account comes through its mail, in its language', async () => {
  const client = new TestClient(service);
  expect((await signUp(client, 'kim@example.com')).status).toBe(200);
  expect((await signUp(client, 'KIM@example.com')).status).toBe(409);

  const mail = await lastMail();
  expect(mail).toMatchObject({ receiver: 'kim@example.com', subject: 'Torvan 이메일 주소를 확인해 주세요' });
  const login = { email: 'kim@example.com', password: 'long enough' };
  expect((await client.post('/auth/login', login)).body.user.is_email_verified).toBe(false);

  expect(await returnLink(fetch(mail.link))).toBe('torvan://auth/email/verify');
  expect((await client.get('/users/me')).body.is_email_verified).toBe(true);
  expect((await client.get('/users/survey')).body).toEqual({ total_count: 0 });
  await client.post('/users/survey', {
    survey_subject_text: 'role',
    survey_selections: { etc: 'Archivist' },
  });
  expect((await client.get('/users/survey')).body).toEqual({ total_count: 1 });
});

test('a reset link sets a new password once and ends every session', async () => {
  const client = new TestClient(service);
  await signUp(client, 'reset@example.com');
  await client.post('/auth/login', { email: 'reset@example.com', password: 'long enough' });
  const request = { email: 'reset@example.com', language: 'en', redirect_url: 'reset-password' };
  await client.post('/auth/password/reset-request', request);
  const { link, subject } = await lastMail();
  expect(subject).toBe('Reset your Torvan password');
  expect(await (await fetch(link)).text()).toContain('type="password"');

  const submit = (password: string) =>
    fetch(link, { method: 'POST', body: new URLSearchParams({ password }) });
  expect((await submit('short')).status).toBe(422);
  expect(await returnLink(submit('another one'))).toBe('torvan://reset-password');
  expect((await submit('a third one')).status).toBe(400);

  expect((await client.get('/users/me')).status).toBe(401);
  const login = (password: string) => client.post('/auth/login', { email: 'reset@example.com', password });
  expect((await login('long enough')).status).toBe(401);
  expect((await login('another one')).status).toBe(200);
});

/** What an administrator would hand to somebody. */
async function issuePassword(email: string, to = service): Promise<string> {
  const path = `${to.address}/dev/temporary-password?code=${DEVELOPER_CODE}`;
  const answer = await fetch(path, { method: 'POST', body: new URLSearchParams({ email }) });
  return ((await answer.json()) as { password: string }).password;
}

test('a temporary password is good for setting another one, and for nothing else', async () => {
  const email = 'new@example.com';
  const client = new TestClient(service);
  const change = (password: string) => client.post('/auth/password/change', { password });
  await signUp(client, email);
  await client.post('/auth/login', { email, password: 'long enough' });
  expect((await change('without proof')).status).toBe(403);

  const password = await issuePassword(email);
  expect((await client.get('/users/me')).status).toBe(401);
  expect((await client.post('/auth/login', { email, password: 'long enough' })).status).toBe(401);
  const must_change_password = { min: 8, max: 64 };
  const { body } = await client.post('/auth/login', { email, password });
  expect(body.user).toMatchObject({ must_change_password });
  expect((await client.get('/users/me')).body).toMatchObject({ must_change_password });
  const refused = [
    await client.get('/users/survey'),
    await client.patch('/users/me', { username: 'Lee' }),
    await client.post('/projects', { project_name: 'Test' }),
    await client.post('/core/code/token'),
  ];
  expect(refused.map(({ status }) => status >= 400)).toEqual([true, true, true, true]);

  for (const unfit of ['short', '        ', '비밀번호입니다만', 'x'.repeat(65), password])
    expect((await change(unfit)).status).toBe(422);
  expect((await change('my own words')).body.user).not.toHaveProperty('must_change_password');
  expect((await client.get('/users/survey')).status).toBe(200);
  expect((await client.post('/auth/login', { email, password })).status).toBe(401);
  expect((await client.post('/auth/login', { email, password: 'my own words' })).status).toBe(200);
});

test('a temporary password that has expired says so', async () => {
  const strict = await startTestService({ temporaryPasswordSeconds: 0 });
  try {
    const { email } = strict.account;
    const password = await issuePassword(email, strict);
    const { status, body } = await new TestClient(strict).post('/auth/login', { email, password });
    expect([status, body.detail]).toEqual([403, TEMPORARY_PASSWORD_EXPIRED]);
    const wrong = await new TestClient(strict).post('/auth/login', { email, password: 'wrong' });
    expect(wrong.status).toBe(401);
  } finally {
    await strict.stop();
  }
});

test('Google sign-in asks who to be and brings both tokens back', async () => {
  const client = new TestClient(service);
  const { body } = await client.get('/auth/google/login?language=en');
  expect(await (await fetch(googlePage(body.authorization_url))).text()).toContain(service.account.email);

  const choice = { method: 'POST', body: new URLSearchParams({ email: 'lee@example.com' }) };
  const link = new URL((await returnLink(fetch(googlePage(body.authorization_url), choice))) ?? '');
  expect(`${link.host}${link.pathname}`).toBe('auth/google/success');
  for (const [name, value] of link.searchParams) client.cookies.set(name, value);
  expect((await client.get('/users/me')).body).toMatchObject({
    email: 'lee@example.com',
    is_email_verified: true,
  });

  const reset = { email: 'lee@example.com', language: 'en', redirect_url: 'reset-password' };
  expect(await client.post('/auth/password/reset-request', reset)).toMatchObject({
    status: 400,
    body: { detail: GOOGLE_ONLY_ACCOUNT },
  });
  expect((await client.post('/auth/password/reset-request', { ...reset, email: 'lee' })).status).toBe(422);
});

test('nobody signs in as others or reads their mails without the code from the terminal', async () => {
  const choose = { method: 'POST', body: new URLSearchParams({ email: service.account.email }) };
  for (const query of ['', '?code=', '?code=guess']) {
    const answers = [
      await fetch(`${service.address}/auth/google/choose${query}`),
      await fetch(`${service.address}/auth/google/choose${query}`, choose),
      await fetch(`${service.address}/dev/mails${query}`),
      await fetch(`${service.address}/dev/temporary-password${query}`, choose),
    ];
    expect(answers.map(({ status }) => status)).toEqual([403, 403, 403, 403]);
    const pages = await Promise.all(answers.map((answer) => answer.text()));
    expect(pages.join()).not.toMatch(/torvan:|@/);
  }
});

test.each(['success', 'error'])(
  'a Google sign-in that ends in %s brings back what the client sent along',
  async (end) => {
    const client = new TestClient(service);
    const { body } = await client.get('/auth/google/login?language=en&state=mine');
    const choice = { method: 'POST', body: new URLSearchParams({ email: 'lee@example.com' }) };
    const page = await (
      await fetch(googlePage(body.authorization_url), end === 'success' ? choice : {})
    ).text();
    const link = new RegExp(`torvan://auth/google/${end}[^"]*`).exec(page)?.[0].replaceAll('&amp;', '&');
    expect(new URL(link ?? '').searchParams.get('state')).toBe('mine');
    expect((await client.get('/auth/google/login?state=<b>')).status).toBe(422);
  },
);

test('an expired access token is renewed by asking who is signed in, and only there', async () => {
  const client = await TestClient.signedIn(service);
  client.cookies.delete('access_token');
  expect((await client.get('/users/survey')).status).toBe(401);
  expect((await client.get('/users/me')).status).toBe(200);
  expect((await client.get('/users/survey')).status).toBe(200);
});

test('tokens expire', async () => {
  const shortLived = await startTestService({ accessTokenSeconds: 0 });
  try {
    const client = await TestClient.signedIn(shortLived);
    expect((await client.get('/users/survey')).status).toBe(401);
    expect((await client.get('/users/me')).status).toBe(200);
  } finally {
    await shortLived.stop();
  }
});
