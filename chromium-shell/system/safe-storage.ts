import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { SafeStorage } from 'electron';
import { commandLine } from '../environment/command-line.ts';
import { getShellFolder } from '../environment/folders.ts';
import { readiness } from '../environment/readiness.ts';

const CIPHER = 'aes-256-gcm';
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Names of Chromium's `--password-store` switch. */
const KEY_RINGS: Record<string, ReturnType<SafeStorage['getSelectedStorageBackend']>> = {
  'gnome-libsecret': 'gnome_libsecret',
  kwallet: 'kwallet',
  kwallet5: 'kwallet5',
  kwallet6: 'kwallet6',
};

/**
 * Behaves like Linux without a key ring unless `--password-store=` is set. Then it encrypts, but stores the
 * key next to the data: for testing only, not for real secrets.
 */
export const safeStorage = {
  isEncryptionAvailable: () => readiness.isReady && keyRing() !== undefined,

  getSelectedStorageBackend: () => (readiness.isReady ? (keyRing() ?? 'basic_text') : 'unknown'),

  encryptString(text: string): Buffer {
    requireEncryption('encrypting the text provided to safeStorage.encryptString');
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv(CIPHER, readKey(), iv);
    const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), content]);
  },

  decryptString(encrypted: Buffer): string {
    const complaint = 'decrypting the ciphertext provided to safeStorage.decryptString';
    requireEncryption(complaint);
    try {
      const decipher = createDecipheriv(CIPHER, readKey(), encrypted.subarray(0, IV_BYTES));
      decipher.setAuthTag(encrypted.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
      return (
        decipher.update(encrypted.subarray(IV_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8')
      );
    } catch {
      throw new Error(`Error while ${complaint}.`);
    }
  },
};

function keyRing() {
  return KEY_RINGS[commandLine.getSwitchValue('password-store')];
}

function requireEncryption(action: string): void {
  if (!safeStorage.isEncryptionAvailable())
    throw new Error(`Error while ${action}. Encryption is not available.`);
}

function readKey(): Buffer {
  const file = path.join(getShellFolder(), 'key-ring');
  try {
    return readFileSync(file);
  } catch {
    const key = randomBytes(32);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, key, { mode: 0o600 });
    return key;
  }
}
