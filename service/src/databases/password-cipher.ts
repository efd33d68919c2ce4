import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const ALGORITHM = 'aes-256-gcm';
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Encrypts the passwords of database accounts. The key isn't in the database, so a copy of that reveals none. */
export class PasswordCipher {
  readonly #key: Buffer;

  constructor(folder: string) {
    const path = join(folder, 'database-accounts.key');
    this.#key = readKey(path) ?? writeKey(path);
  }

  /** The owner's name is authenticated, so that an encrypted password can't be moved to another account. */
  encrypt(password: string, owner: string): Uint8Array {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv(ALGORITHM, this.#key, iv, { authTagLength: TAG_BYTES });
    const encrypted = [cipher.setAAD(Buffer.from(owner)).update(password, 'utf8'), cipher.final()];
    return Buffer.concat([iv, cipher.getAuthTag(), ...encrypted]);
  }

  /** Undefined if it was encrypted with another key or for another owner. */
  decrypt(encrypted: Uint8Array, owner: string): string | undefined {
    const iv = encrypted.subarray(0, IV_BYTES);
    const tag = encrypted.subarray(IV_BYTES, IV_BYTES + TAG_BYTES);
    try {
      const decipher = createDecipheriv(ALGORITHM, this.#key, iv, { authTagLength: TAG_BYTES });
      decipher.setAAD(Buffer.from(owner)).setAuthTag(tag);
      const password = decipher.update(encrypted.subarray(IV_BYTES + TAG_BYTES));
      return Buffer.concat([password, decipher.final()]).toString('utf8');
    } catch {
      return undefined;
    }
  }
}

function readKey(path: string): Buffer | undefined {
  try {
    const key = readFileSync(path);
    return key.length === KEY_BYTES ? key : undefined;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}

function writeKey(path: string): Buffer {
  const key = randomBytes(KEY_BYTES);
  writeFileSync(path, key, { mode: 0o600 });
  return key;
}
