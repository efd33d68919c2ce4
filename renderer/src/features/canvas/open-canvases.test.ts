// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { filePanel, openPanel } from '#renderer/features/panels/panels.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { USER_QUERY_KEY } from '#renderer/shared/account/service-reach.ts';
import { showCanvasPanel } from './canvases.ts';
import { importCanvases, startCanvases } from './open-canvases.ts';

test('the canvases are loaded again when the service or the user comes back, until the page ends', async () => {
  const stop = startCanvases();
  const loadAll = vi.spyOn(await importCanvases(), 'loadAll').mockReturnValue();
  const askService = (answer: () => Promise<object>) =>
    queryClient.fetchQuery({ queryKey: USER_QUERY_KEY, queryFn: answer, retry: false }).catch(() => {});
  const loseService = () => askService(() => Promise.reject(new Error('away')));
  const findService = () => askService(async () => ({}));

  await loseService();
  expect(loadAll).not.toHaveBeenCalled();
  await findService();
  await expect.poll(() => loadAll.mock.calls.length).toBe(1);
  window.dispatchEvent(new Event('focus'));
  expect(loadAll).toHaveBeenCalledTimes(2);

  stop();
  await loseService();
  await findService();
  window.dispatchEvent(new Event('focus'));
  expect(loadAll).toHaveBeenCalledTimes(2);
});

test('a canvas that the user leaves for another tab is kept as a version', async () => {
  const stop = startCanvases();
  const keepVersion = vi.spyOn(await importCanvases(), 'snapshotCanvasVersion').mockResolvedValue(true);
  const show = (canvasId: number) => showCanvasPanel({ canvasId, conversationId: '1', title: 'Letter' });
  show(7);
  // Only its title changes.
  showCanvasPanel({ canvasId: 7, conversationId: '1', title: 'Reply' });
  expect(keepVersion).not.toHaveBeenCalled();
  show(8);
  openPanel(filePanel('/papers/a.pdf'));
  expect(keepVersion.mock.calls).toEqual([[{ canvasId: 7 }], [{ canvasId: 8 }]]);
  stop();
});
