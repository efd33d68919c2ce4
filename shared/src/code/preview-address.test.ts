import { expect, test } from 'vitest';
import { isLocalPreviewUrl, normalizePreviewUrl } from './preview-address.ts';

const base = 'http://127.0.0.1:4100/';

test.each([
  ['', base],
  [' 5173 ', 'http://localhost:5173/'],
  ['99999', null],
  ['/about.html', 'http://127.0.0.1:4100/about.html'],
  ['localhost:3000/app', 'http://localhost:3000/app'],
  ['HTTP://Docs.LOCALHOST/a', 'http://docs.localhost/a'],
  ['[::1]:8080', 'http://[::1]:8080/'],
  ['https://localhost/', null],
  ['shop.example.com', null],
  ['//shop.example.com/', null],
  ['localhost@shop.example.com', null],
  ['localhost.example.com', null],
  ['file:///etc/passwd', null],
  ['http://', null],
])('"%s" means %s', (typed, url) => {
  expect(normalizePreviewUrl(typed, base)).toBe(url);
});

test('an empty page may be shown, scripts in place of an address may not', () => {
  expect(isLocalPreviewUrl('about:blank')).toBe(true);
  expect(isLocalPreviewUrl('javascript:alert(1)')).toBe(false);
});
