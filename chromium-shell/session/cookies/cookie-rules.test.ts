import { expect, test } from 'vitest';
import { isSentTo, parseSetCookie } from './cookie-rules.ts';

const NOW = Date.parse('2026-01-01T00:00:00Z');

test.each([
  ['a=b=c', { name: 'a', value: 'b=c', path: '/docs', domain: undefined, expires: undefined, secure: false }],
  [
    'a=1; Path=/; Secure; HttpOnly; SameSite=None',
    { path: '/', secure: true, httpOnly: true, sameSite: 'None' },
  ],
  ['a=1; Domain=example.com; path=bad', { domain: '.example.com', path: '/docs' }],
  ['a=1; Max-Age=60; Expires=Thu, 01 Jan 1970 00:00:00 GMT', { expires: NOW / 1000 + 60 }],
  ['a=1; Expires=Thu, 01 Jan 1970 00:00:00 GMT', { expires: 1 }],
  ['a=1; Max-Age=0', { expires: 1 }],
  ['a=1; Domain=other.com', undefined],
  ['=1', undefined],
])('%s', (header, expected) => {
  const cookie = parseSetCookie(header, new URL('https://www.example.com/docs/page'), NOW);
  if (expected) expect(cookie).toMatchObject(expected);
  else expect(cookie).toBeUndefined();
});

test.each([
  ['example.com', '/', false, 'http://example.com/a', true],
  ['example.com', '/', false, 'http://www.example.com/', false],
  ['.example.com', '/', false, 'http://www.example.com/', true],
  ['.example.com', '/', false, 'http://badexample.com/', false],
  ['example.com', '/docs', false, 'http://example.com/docs/a', true],
  ['example.com', '/docs', false, 'http://example.com/docsearch', false],
  ['example.com', '/', true, 'http://example.com/', false],
  ['127.0.0.1', '/', true, 'http://127.0.0.1:8080/', true],
])('a cookie of %s%s (secure: %s) goes to %s: %s', (domain, path, secure, url, expected) => {
  expect(isSentTo({ domain, path, secure } as never, new URL(url))).toBe(expected);
});
