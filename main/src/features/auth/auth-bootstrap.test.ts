import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppError } from '#shared/errors/app-error.ts';
import type { NextStep } from '#shared/ipc/namespaces/auth.ts';
import { diagnosticsLogger } from '../../core/diagnostics/logger.ts';
import { AuthBootstrap } from './auth-bootstrap.ts';

const getAuthenticated = vi.fn<() => Promise<boolean>>();
const completeSignIn = vi.fn<() => Promise<NextStep>>();
const tryReauthWithTokenFromVault = vi.fn<() => Promise<void>>();
const createWindow = vi.fn();
const nobodyStored = new AppError({ code: ['Auth', 'RefreshTokenMissing'] });
const offline = new AppError({ code: ['APIClient', 'Network'] });
let events: string[];
let outcome: unknown;
let bootstrap: AuthBootstrap;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  getAuthenticated.mockReset().mockResolvedValue(false);
  completeSignIn.mockReset().mockResolvedValue({ next: 'application' });
  tryReauthWithTokenFromVault.mockReset().mockResolvedValue();
  createWindow.mockReset();
  events = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation(({ level, event, payload }) => {
    events.push(`${level} ${event}`);
    outcome = (payload as { outcome?: string } | undefined)?.outcome;
  });
  bootstrap = new AuthBootstrap({
    authService: { getAuthenticated, tryReauthWithTokenFromVault, userId: undefined },
    authSession: { completeSignIn },
    windowManager: { createWindow },
  });
});
afterEach(() => void vi.useRealTimers());

test.each([
  ['a signed-in session', true, 'authenticated_session'],
  ['a stored token', false, 'token_reauth'],
])('%s opens the application', async (_name, isAuthenticated, expected) => {
  getAuthenticated.mockResolvedValue(isAuthenticated);
  await bootstrap.run('startup');
  expect(completeSignIn).toHaveBeenCalledOnce();
  expect(createWindow).not.toHaveBeenCalled();
  expect(outcome).toBe(expected);
});

test.each([
  ['nobody who was signed in', () => tryReauthWithTokenFromVault.mockRejectedValue(nobodyStored)],
  ['a service that is down', () => getAuthenticated.mockRejectedValue(offline)],
  ['somebody who owes the survey', () => completeSignIn.mockResolvedValue({ next: 'survey' })],
])('%s leads to the sign-in window', async (_name, arrange) => {
  arrange();
  await bootstrap.run('startup');
  expect(createWindow.mock.calls).toEqual([['auth']]);
  expect(outcome).toBe('auth_window');
});

test('an unreachable service does not count as signed out', async () => {
  tryReauthWithTokenFromVault.mockRejectedValueOnce(nobodyStored).mockRejectedValueOnce(offline);
  expect(await bootstrap.resumeSignIn()).toEqual({ next: 'login' });
  await expect(bootstrap.resumeSignIn()).rejects.toBe(offline);
  expect(events.at(-1)).toBe('warn token_reauth_failed');
});

test('if the service is slow a window opens first, and the application after the answer', async () => {
  const session = Promise.withResolvers<boolean>();
  getAuthenticated.mockReturnValue(session.promise);
  const runs = [bootstrap.run('startup'), bootstrap.run('activate')];
  await vi.advanceTimersByTimeAsync(1000);
  await Promise.all(runs);
  expect(createWindow).toHaveBeenCalledOnce();
  const asked = bootstrap.resumeSignIn();
  session.resolve(true);
  expect(await asked).toEqual({ next: 'application' });
  expect([getAuthenticated, completeSignIn].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});
