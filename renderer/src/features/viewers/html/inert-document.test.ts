// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { makeInertDocument } from './inert-document.ts';

/**
 * The remote addresses in these tests share one word, so a single search of the serialized page
 * finds any that is left.
 */
const elsewhere = 'https://elsewhere.example/x';

/**
 * Parsed again as a browser would do it, so the tests judge the resulting elements and not the
 * spelling of the string.
 */
const parse = (source: string) => new DOMParser().parseFromString(makeInertDocument(source), 'text/html');

test('nothing that acts or comes from elsewhere is left', () => {
  const page = parse(`<!doctype html><html><head>
    <meta http-equiv="refresh" content="0; ${elsewhere}"><base href="${elsewhere}"><link rel="dns-prefetch" href="${elsewhere}">
    <link rel="stylesheet" href="${elsewhere}"><script src="${elsewhere}"></script></head>
    <body background="${elsewhere}" onload="a()"><img src="${elsewhere}" srcset="${elsewhere} 2x" onerror="a()">
    <video poster="${elsewhere}"><source src="${elsewhere}"></video><iframe src="${elsewhere}"></iframe><object data="${elsewhere}"></object>
    <form action="${elsewhere}"><input name="q" value="kept"><button formaction="${elsewhere}">Go</button></form>
    <svg><image href="${elsewhere}"/><script>a()</script></svg><a href="javascript:a()">x</a></body></html>`);
  // The outer HTML includes the head and the attributes, so an address left in either would be
  // found.
  expect(page.documentElement.outerHTML).not.toContain('elsewhere');
  expect(
    page.querySelector('script, base, link, iframe, object, form, [onload], [onerror], [href^="javascript"]'),
  ).toBeNull();
  // Only the form element itself is dropped. Its fields move up in its place with their values.
  expect(page.querySelector('input')?.value).toBe('kept');
  // The policy has to come first in the head, since a policy in a meta element doesn't govern what
  // stands before it.
  expect(page.head.firstElementChild?.getAttribute('content')).toMatch(/^default-src 'none'/);
});

test('a document keeps its own look, pictures and links', () => {
  const page = parse(
    `<html lang="ko"><head><style>p { color: red }</style></head><body><p id="a">글 <a href="${elsewhere}">링크</a><img src="data:image/png;base64,AA=="></p></body></html>`,
  );
  // Contained rather than equal, because the style for marks is added to every document with
  // content.
  expect([...page.querySelectorAll('style')].map(({ textContent }) => textContent)).toContain(
    'p { color: red }',
  );
  // Links keep their remote addresses, since they load nothing until someone follows them.
  expect(page.querySelector('a')?.href).toBe(elsewhere);
  expect(page.querySelector('img')?.src).toMatch(/^data:/);
  expect(page.documentElement.lang).toBe('ko');
});
