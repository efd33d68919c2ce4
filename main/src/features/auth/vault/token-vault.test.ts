import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { diagnosticsLogger } from '../../../core/diagnostics/logger.ts';
import { TokenCryptoKeyStore } from './key-store.ts';
import type { StoredCookie } from './stored-cookie.ts';
import type { SystemEncryptionPlatform } from './system-encryption.ts';
import { AuthTokenRepository, type AuthTokenRow } from './token-repository.ts';
import { TokenVault } from './token-vault.ts';

const refreshCookie: StoredCookie = { name: 'refresh_token', value: 'refresh-1', path: '/', httpOnly: true };
const accessCookie: StoredCookie = { name: 'access_token', value: 'access-1', path: '/', httpOnly: true };

const reverse = (text: string) => [...text].reverse().join('');
const working: SystemEncryptionPlatform = {
  isReady: () => true,
  isEncryptionAvailable: () => true,
  encryptString: (text) => Buffer.from(reverse(text)),
  decryptString: (encrypted) => reverse(encrypted.toString()),
};
const missing: SystemEncryptionPlatform = { ...working, isEncryptionAvailable: () => false };

let folder: string;
let db: DatabaseSync;
let repository: AuthTokenRepository;
let keyStore: TokenCryptoKeyStore;
let events: string[];

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'vault-'));
  db = new DatabaseSync(path.join(folder, 'local.db'));
  repository = new AuthTokenRepository({ db });
  keyStore = new TokenCryptoKeyStore(folder);
  events = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation((record) => events.push(record.event));
});
afterEach(() => {
  keyStore.close();
  db.close();
  rmSync(folder, { recursive: true });
});

function storeRow(row: Partial<AuthTokenRow>): void {
  const empty = { accessToken: null, fallbackRefreshToken: null, fallbackAccessToken: null };
  repository.set({ refreshToken: '', ...empty, storageBackend: 'safe_storage', ...row });
}

test.each([
  ['the system encrypts', working, 'safe_storage', /^safe:v1:/],
  ['the system cannot encrypt', missing, 'fallback', /^fallback:v1:/],
  ['the application is not ready', { ...working, isReady: () => false }, 'fallback', /^fallback:v1:/],
  [
    'the system fails on one of the two',
    {
      ...working,
      encryptString: (text: string) => {
        if (text.includes('access_token')) throw new Error('keychain locked');
        return Buffer.from(text);
      },
    },
    'fallback',
    /^fallback:v1:/,
  ],
])('a stored sign-in can be read when %s', (_name, platform, storageBackend, payload) => {
  const vault = new TokenVault(repository, keyStore, platform);
  vault.setCookies(refreshCookie, accessCookie);
  expect(repository.get()).toMatchObject({
    refreshToken: expect.stringMatching(payload),
    accessToken: expect.stringMatching(payload),
    storageBackend,
  });
  expect(vault.getCookies()).toEqual({ refreshCookie, accessCookie });
});

test('one row contains the latest sign-in until it is cleared', () => {
  const vault = new TokenVault(repository, keyStore, missing);
  vault.setCookies(refreshCookie, accessCookie);
  vault.setCookies({ ...refreshCookie, value: 'refresh-2' });
  expect(vault.getCookies()).toEqual({ refreshCookie: { ...refreshCookie, value: 'refresh-2' } });
  expect(db.prepare('SELECT count(*) AS count FROM auth_token_secure').get()).toEqual({ count: 1 });
  vault.clear();
  events = [];
  expect(vault.getCookies()).toEqual({});
  expect(events).toEqual(['token_vault_empty']);
});

test('without any encryption nothing is stored, and the old row is kept', () => {
  const vault = new TokenVault(repository, keyStore, missing);
  vault.setCookies(refreshCookie);
  const row = repository.get();
  const noKeys = {
    getOrCreate: () => {
      throw new Error('disk full');
    },
  };
  expect(() => new TokenVault(repository, noKeys, missing).setCookies(accessCookie)).toThrow(
    '토큰 암호화 저장 실패',
  );
  expect(repository.get()).toEqual(row);
});

describe('values of other versions and damaged ones', () => {
  test.each([
    ['a plain value', 'abc', { name: 'refresh_token', value: 'abc', path: '/', httpOnly: true }],
    ['a plain record', JSON.stringify(refreshCookie), refreshCookie],
    ['the old cipher', 'v1:abc', undefined],
    ['two parts', 'fallback:v1:YQ==:YQ==', undefined],
    ['what the system cannot decrypt', 'safe:v1:YQ==', undefined],
  ])('%s', (_name, refreshToken, expected) => {
    storeRow({ refreshToken });
    expect(new TokenVault(repository, keyStore, missing).getCookies().refreshCookie).toEqual(expected);
  });

  test("the second copy is used if the first can't be read", () => {
    const vault = new TokenVault(repository, keyStore, missing);
    vault.setCookies(refreshCookie);
    const fallbackRefreshToken = repository.get()?.refreshToken;
    storeRow({ refreshToken: 'safe:v1:YQ==', fallbackRefreshToken });
    expect(vault.getCookies()).toEqual({ refreshCookie });
  });

  test('a modified tag counts as missing', () => {
    const vault = new TokenVault(repository, keyStore, missing);
    vault.setCookies(refreshCookie);
    const [kind, version, iv, tag = '', text] = repository.get()?.refreshToken.split(':') ?? [];
    const bytes = Buffer.from(tag, 'base64');
    bytes.writeUInt8(bytes.readUInt8(0) ^ 1, 0);
    storeRow({ refreshToken: [kind, version, iv, bytes.toString('base64'), text].join(':') });
    expect(vault.getCookies()).toEqual({});
  });

  test('a damaged key is replaced, and its values count as missing', () => {
    const vault = new TokenVault(repository, keyStore, missing);
    vault.setCookies(refreshCookie);
    const keys = new DatabaseSync(path.join(folder, 'auth-crypto', 'token-crypto-key.db'));
    keys.prepare('UPDATE token_crypto_key SET key_base64 = ?').run(Buffer.alloc(16).toString('base64'));
    keys.close();
    expect(vault.getCookies()).toEqual({});
    vault.setCookies(refreshCookie);
    expect(vault.getCookies()).toEqual({ refreshCookie });
  });
});

test('values of earlier versions can be read', () => {
  const keys = { getOrCreate: () => Buffer.alloc(32, 7) };
  storeRow({
    refreshToken:
      'fallback:v1:MgCFJtyZVrzYg98i:RI7A5TqDSnLOZR3hP07nyA==:9XWVlMaiNojHTYqceqW1nL/2Qfb6igVFruOc0AJRr8ndvHtln9f+fioRKBGYwQQekaFSfWtMqPTvkLh8uDJVFx0A4cO9dRM=',
  });
  expect(new TokenVault(repository, keys, missing).getCookies()).toEqual({ refreshCookie });
});

test.each([
  ['no database', () => Buffer.from('no database at all'.repeat(100))],
  ['half of one', (whole: Buffer) => Buffer.concat([whole.subarray(0, 100), Buffer.alloc(4000, 7)])],
])('a key file that is %s is replaced', (_name, damage) => {
  new TokenVault(repository, keyStore, missing).setCookies(refreshCookie, accessCookie);
  keyStore.close();
  const file = path.join(folder, 'auth-crypto', 'token-crypto-key.db');
  writeFileSync(file, damage(readFileSync(file)));
  keyStore = new TokenCryptoKeyStore(folder);
  const vault = new TokenVault(repository, keyStore, missing);
  expect(vault.getCookies()).toEqual({});
  vault.setCookies(refreshCookie, accessCookie);
  expect(vault.getCookies()).toEqual({ refreshCookie, accessCookie });
});
