import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { openExternalLink } from './open-external-link.ts';

const openExternal = vi.fn();

beforeEach(() => {
  vi.stubGlobal('window', { torvan: { app: { openExternal: openExternal.mockReset() } } });
  vi.spyOn(toast, 'error').mockReturnValue('');
});

test.each([
  ['opens', 'https://a.kr', async () => ({ ok: true }), 0],
  ['is refused', 'https://a.kr', async () => ({ ok: false, error: 'no' }), 1],
  ['can’t be handed over', 'https://a.kr', () => Promise.reject(new Error('gone')), 1],
  ['is empty', '', async () => ({ ok: true }), 1],
])('a link that %s', async (_case, url, answer, notices) => {
  openExternal.mockImplementation(answer);
  await openExternalLink(url);
  expect(openExternal).toHaveBeenCalledTimes(url ? 1 : 0);
  expect(toast.error).toHaveBeenCalledTimes(notices);
});
