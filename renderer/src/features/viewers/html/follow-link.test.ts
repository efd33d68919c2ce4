// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { publishTestBridge } from '#renderer/shared/testing/test-bridge.ts';
import { followLink } from './follow-link.ts';
import { makeInertDocument } from './inert-document.ts';

beforeEach(() => void publishTestBridge());

/** Clicks on the word "here" of a document; answers whether its frame would go somewhere by itself. */
function click(source: string): boolean {
  // The source goes through the same clean-up as in the viewer, so followLink meets only what that
  // leaves of a link.
  const page = new DOMParser().parseFromString(makeInertDocument(source), 'text/html');
  page.addEventListener('click', followLink);
  // The body and the link have the same text as the innermost element. Document order puts that
  // one last, so for a drawing the click lands on its text element and followLink has to climb to
  // the link.
  const word = [...page.querySelectorAll('*')].findLast(({ textContent }) => textContent === 'here');
  // dispatchEvent answers false once a listener has called preventDefault. A word that isn't found
  // counts as true, which fails the tests that expect false.
  return word?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })) ?? true;
}

test.each([
  ['a link', '<a href="https://example.com/x">here</a>'],
  ['one of a drawing', '<svg><a href="https://example.com/x"><text>here</text></a></svg>'],
  ['one of an older drawing', '<svg><a xlink:href="https://example.com/x"><text>here</text></a></svg>'],
])('%s opens outside', (_kind, source) => {
  expect(click(source)).toBe(false);
  expect(window.torvan.app.openExternal).toHaveBeenCalledWith('https://example.com/x');
});

test.each(['other.html', '#100%', 'javascript:alert(1)'])('a link to "%s" leads nowhere', (address) => {
  // An error thrown in a listener doesn't come out of dispatchEvent but arrives as an error event
  // on the window. "#100%" holds a malformed percent escape, which plain URI decoding would throw
  // on.
  const report = vi.fn((event: Event) => event.preventDefault());
  window.addEventListener('error', report);
  click(`<a href="${address}">here</a>`);
  window.removeEventListener('error', report);
  expect(report).not.toHaveBeenCalled();
  expect(window.torvan.app.openExternal).not.toHaveBeenCalled();
});
