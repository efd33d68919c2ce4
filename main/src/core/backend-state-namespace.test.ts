import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { app } from 'electron';
import { expect, test, vi } from 'vitest';
import { applyBackendStateNamespace } from './backend-state-namespace.ts';

test('each namespace has its own user-data folder', () => {
  const userData = mkdtempSync(path.join(tmpdir(), 'namespace-'));
  vi.spyOn(app, 'getPath').mockReturnValue(userData);
  const setPath = vi.spyOn(app, 'setPath').mockImplementation(() => {});
  applyBackendStateNamespace('');
  expect(setPath).not.toHaveBeenCalled();

  applyBackendStateNamespace('staging');
  const folder = path.join(userData, 'backend-state', 'staging');
  expect(setPath).toHaveBeenCalledWith('userData', folder);
  expect(existsSync(folder)).toBe(true);

  vi.spyOn(app, 'isReady').mockReturnValue(true);
  expect(() => applyBackendStateNamespace('staging')).toThrow('before the platform is ready');
  rmSync(userData, { recursive: true });
});
