import { expect, test } from 'vitest';
import {
  isLocalPreviewUrl,
  normalizePreviewUrl,
  splitPreviewKey,
  withPreviewKey,
} from './preview-address.ts';

const base = 'http://127.0.0.1:4000/';

test.each([
  ['', base],
  [' 5173 ', 'http://localhost:5173/'],
  ['localhost:3000/a b', 'http://localhost:3000/a%20b'],
  ['/sub/page.html', `${base}sub/page.html`],
  ['http://APP.localhost', 'http://app.localhost/'],
  ['http://[::1]:80/', 'http://[::1]/'],
  ['https://localhost:3000', null],
  ['//example.test/', null],
  ['example.test', null],
  ['http://localhost.example.test', null],
  ['http://localhost@example.test', null],
  ['http://', null],
])('%j leads to %s', (text, expected) => {
  expect(normalizePreviewUrl(text, base)).toBe(expected);
});

test('an empty page is local, a file is not', () => {
  expect(['about:blank', 'file:///etc/passwd', ''].map(isLocalPreviewUrl)).toEqual([true, false, false]);
});

test.each([base, `${base}a?popup`, `${base}a?b=c%20d&torvan-preview=x`])(
  '%s is the same after its key',
  (address) => {
    const withKey = withPreviewKey(address, 'k3y');
    expect(splitPreviewKey(withKey)).toEqual({ address, key: 'k3y' });
  },
);
