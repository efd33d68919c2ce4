import { randomBytes } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import type { SystemEncryptionPlatform } from './system-encryption.ts';
import { TextVault } from './text-vault.ts';

const key = randomBytes(32);
let isRingOpen: boolean;
let userId: number | undefined;

const system: SystemEncryptionPlatform = {
  isReady: () => true,
  isEncryptionAvailable: () => true,
  encryptString(text: string) {
    if (!isRingOpen) throw new Error('The key ring is locked');
    return Buffer.from(text).reverse();
  },
  decryptString(encrypted: Buffer) {
    if (!isRingOpen) throw new Error('The key ring is locked');
    return `${Buffer.from(encrypted).reverse()}`;
  },
};
const vault = new TextVault({ getOrCreate: () => key }, () => userId, system);

beforeEach(() => {
  isRingOpen = true;
  userId = 7;
});

test.each([true, false])(
  'only the user who stored a text can read it; the key ring is open: %s',
  (isOpen) => {
    isRingOpen = isOpen;
    const sealed = vault.seal('안녕 Mina');
    expect(sealed).not.toContain('Mina');
    expect(vault.unseal(sealed)).toBe('안녕 Mina');
    for (const other of [8, undefined]) {
      userId = other;
      expect(vault.unseal(sealed)).toBe(null);
    }
    expect(() => vault.seal('Hello')).toThrow('Nobody is signed in');
  },
);

test('a text can be read again after the key ring was locked', () => {
  const sealed = vault.seal('Hello');
  isRingOpen = false;
  expect(vault.unseal(sealed)).toBe(null);
  isRingOpen = true;
  expect(vault.unseal(sealed)).toBe('Hello');
});
