import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { commandLine } from '../environment/command-line.ts';
import { setFolder } from '../environment/folders.ts';
import { readiness } from '../environment/readiness.ts';
import { safeStorage } from './safe-storage.ts';

test('encrypts where the command line names a key ring, and only what it encrypted itself comes back', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'safe-storage-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  setFolder('userData', folder);
  readiness.isReady = true;
  expect(() => safeStorage.encryptString('secret')).toThrow('Encryption is not available');

  vi.spyOn(commandLine, 'getSwitchValue').mockReturnValue('gnome-libsecret');
  const encrypted = safeStorage.encryptString('비밀');
  expect(safeStorage.decryptString(encrypted)).toBe('비밀');
  encrypted.writeUInt8(encrypted.readUInt8(30) ^ 1, 30);
  expect(() => safeStorage.decryptString(encrypted)).toThrow('Error while decrypting');
});
