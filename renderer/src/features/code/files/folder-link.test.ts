import { expect, test } from 'vitest';
import { fileOfLink, withFolderLinks } from './folder-link.ts';

test.each([
  ['src/a.ts', { path: 'src/a.ts' }],
  ['./src/a.ts#L12-L20', { path: 'src/a.ts', line: 12 }],
  ['a.ts:12', { path: 'a.ts', line: 12 }],
  ['a.ts:12:5', { path: 'a.ts', line: 12 }],
  ['Makefile:3', { path: 'Makefile', line: 3 }],
  ['/projects/shop/src/a%20b.ts:7', { path: 'src/a b.ts', line: 7 }],
  ['file:///projects/shop/a.ts', { path: 'a.ts' }],
  ['/etc/passwd', undefined],
  ['https://example.com/a.ts', undefined],
  ['mailto:mina@example.com', undefined],
  ['javascript:alert(1)', undefined],
  ['//server/a.ts', undefined],
  ['#top', undefined],
])('the link %s leads to %j', (address, place) => {
  expect(fileOfLink(address, '/projects/shop')).toEqual(place);
});

test('links lead into folders on Windows, and stay safe', () => {
  expect(fileOfLink('C:\\shop\\src\\a.ts:4', 'C:\\shop')).toEqual({ path: 'src/a.ts', line: 4 });
  const transform = withFolderLinks('/projects/shop');
  expect(transform('a.ts:12', 'href')).toBe('./a.ts#L12');
  expect(transform('javascript:alert(1)', 'href')).toBe('');
  expect(transform('https://example.com/', 'href')).toBe('https://example.com/');
});
