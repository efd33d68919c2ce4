// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { useHtmlSource } from './use-html-source.ts';

beforeEach(() => openTestPage());

// The remote copy answers in the first case as well, so its result shows that a readable local
// file wins.
test.each([
  ['lies on this machine', { ok: true, data: 'local' }, 200, { content: 'local', hasError: false }],
  ['is gone from here', { ok: false, error: '' }, 200, { content: 'remote', hasError: false }],
  ['is nowhere', { ok: false, error: '' }, 404, { content: null, hasError: true }],
] as const)('a page that %s', async (_where, file, status, source) => {
  vi.mocked(window.torvan.docSync.readTextFile).mockResolvedValue(file);
  // The two sources hold different words, so the content tells which of them was used.
  vi.stubGlobal('fetch', async () => new Response('remote', { status }));
  const { result } = renderHook(() => useHtmlSource('a.html', { renderUrl: 'https://s/a.html' }));
  // The hook first answers with null and no error while it loads, hence the wait for the final
  // state.
  await waitFor(() => expect(result.current).toEqual(source));
});
