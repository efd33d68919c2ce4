import { expect, test } from 'vitest';
import { SignInCookies } from './cookies.ts';
import { MemorySession } from './testing/memory-session.ts';

test.each([
  ['https://api.example', { secure: true, sameSite: 'no_restriction' }],
  ['http://127.0.0.1:4000', { secure: false, sameSite: 'lax' }],
])('cookies for %s are %j and end with the process', async (apiBaseUrl, attributes) => {
  const session = new MemorySession();
  await new SignInCookies(session.asSession, apiBaseUrl).write({ name: 'refresh_token', value: 'a' });
  const expected = {
    url: apiBaseUrl,
    name: 'refresh_token',
    value: 'a',
    path: '/',
    httpOnly: true,
    ...attributes,
  };
  expect(session.stored.get('refresh_token')).toEqual(expected);
});
