// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { publishTestBridge } from '#renderer/shared/testing/test-bridge.ts';
import { draftOf, keepDraft, restoreDraft } from './drafts.ts';

const stored = () => Object.values({ ...sessionStorage });

test('drafts are stored encrypted, and restored after the page was reloaded', async () => {
  publishTestBridge();
  const { sealText, unsealText } = window.torvan.auth;
  vi.mocked(sealText).mockImplementation(async (text) => ({ ok: true, data: `sealed ${btoa(text)}` }));
  vi.mocked(unsealText).mockImplementation(async (sealed) => ({ ok: true, data: atob(sealed.slice(7)) }));

  for (const text of ['F', 'Fi', 'Fix it']) keepDraft('/shop', text);
  expect(draftOf('/shop')).toBe('Fix it');
  await expect.poll(stored).toEqual([`sealed ${btoa('Fix it')}`]);

  vi.resetModules();
  const nextPage = await import('./drafts.ts');
  expect(await nextPage.restoreDraft('/shop')).toBe('Fix it');
  // A newer draft is not replaced by the stored one.
  keepDraft('/shop', '');
  await expect.poll(stored).toEqual([]);
  expect(await restoreDraft('/shop')).toBe('');
});
