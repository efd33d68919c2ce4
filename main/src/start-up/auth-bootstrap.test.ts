import { beforeEach, expect, test, vi } from 'vitest';
import { diagnosticsLogger } from '../core/diagnostics/logger.ts';
import { AuthBootstrap } from './auth-bootstrap.ts';

const getAuthenticated = vi.fn<() => Promise<boolean>>();
const completeSignIn = vi.fn<() => Promise<void>>();
const tryReauthWithTokenFromVault = vi.fn<() => Promise<void>>();
const createWindow = vi.fn();
let events: string[];
let outcome: unknown;
let bootstrap: AuthBootstrap;

beforeEach(() => {
  getAuthenticated.mockReset();
  completeSignIn.mockReset().mockResolvedValue();
  tryReauthWithTokenFromVault.mockReset().mockResolvedValue();
  createWindow.mockReset();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  events = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation(({ level, event, payload }) => {
    events.push(`${level} ${event}`);
    outcome = (payload as { outcome?: string } | undefined)?.outcome;
  });
  bootstrap = new AuthBootstrap({
    authService: { getAuthenticated, userId: undefined },
    authSession: { completeSignIn, tryReauthWithTokenFromVault },
    windowManager: { createWindow },
  });
});

test('a signed-in session opens the application', async () => {
  getAuthenticated.mockResolvedValue(true);
  await bootstrap.run('startup');
  expect(completeSignIn).toHaveBeenCalledOnce();
  expect(createWindow).not.toHaveBeenCalled();
  expect(outcome).toBe('authenticated_session');
});

test('a stored token signs in again', async () => {
  getAuthenticated.mockResolvedValue(false);
  await bootstrap.run('startup');
  expect(completeSignIn).toHaveBeenCalledOnce();
  expect(createWindow).not.toHaveBeenCalled();
  expect(outcome).toBe('token_reauth');
});

test.each([
  ['no usable token', tryReauthWithTokenFromVault],
  ['an application that does not open', completeSignIn],
])('%s leads to the sign-in window', async (_reason, failing) => {
  getAuthenticated.mockResolvedValue(false);
  failing.mockRejectedValue(new Error('no'));
  await bootstrap.run('startup');
  expect(createWindow.mock.calls).toEqual([['auth']]);
  expect(events).toContain('warn token_reauth_failed');
  expect(outcome).toBe('auth_window');
});

test('what goes wrong for a valid session reaches the caller', async () => {
  getAuthenticated.mockRejectedValueOnce(new Error('no session')).mockResolvedValueOnce(true);
  await expect(bootstrap.run('startup')).rejects.toThrow('no session');
  expect(events.at(-1)).toBe('error session_auth_check_failed');
  completeSignIn.mockRejectedValue(new Error('no window'));
  await expect(bootstrap.run('startup')).rejects.toThrow('no window');
  expect(createWindow).not.toHaveBeenCalled();
});

test('a click on the dock during the start opens no second window', async () => {
  const session = Promise.withResolvers<boolean>();
  getAuthenticated.mockReturnValue(session.promise);
  tryReauthWithTokenFromVault.mockRejectedValue(new Error('none'));
  const runs = [bootstrap.run('startup'), bootstrap.run('activate')];
  session.resolve(false);
  await Promise.all(runs);
  expect(createWindow).toHaveBeenCalledOnce();
  await bootstrap.run('restore');
  expect(createWindow).toHaveBeenCalledTimes(2);
});
