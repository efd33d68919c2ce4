import { expect, test, vi } from 'vitest';
import { componentLog } from './component-log.ts';
import { diagnosticsLogger } from './logger.ts';

test('a step logs its start and how it ended', async () => {
  const write = vi.spyOn(diagnosticsLogger, 'log').mockImplementation(() => {});
  const log = componentLog('auth', 'token-vault', { operationId: 'op' });
  const options = { payload: { userId: 7 }, outcome: (count: number) => ({ count }) };
  expect(await log.step('restore', () => 3, options)).toBe(3);
  const failure = new TypeError('locked');
  await expect(log.step('restore', () => Promise.reject(failure), options)).rejects.toBe(failure);

  const common = { channel: 'auth', module: 'token-vault', operationId: 'op' };
  const durationMs = expect.any(Number);
  expect(write.mock.calls.map(([record]) => record)).toEqual([
    { ...common, level: 'info', event: 'restore_started', payload: { userId: 7 } },
    { ...common, level: 'info', event: 'restore_finished', payload: { userId: 7, count: 3, durationMs } },
    { ...common, level: 'info', event: 'restore_started', payload: { userId: 7 } },
    {
      ...common,
      level: 'error',
      event: 'restore_failed',
      fingerprint: 'auth.token_vault.restore_failed',
      payload: {
        userId: 7,
        durationMs,
        error: expect.objectContaining({ name: 'TypeError', message: 'locked' }),
      },
    },
  ]);
});
