import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto';
import type { TokenCryptoKeyStore } from './key-store.ts';

// Needed to decrypt what is already stored: never change it.
const FALLBACK_KEY_ID = 'auth-token-fallback-key-v1';
const FALLBACK_SALT = 'torvan desktop auth token salt: v1';
const FALLBACK_INFO = 'torvan desktop auth key v1';
const FALLBACK_AAD = Buffer.from('torvan desktop stored token payload v1');

const ALGORITHM = 'aes-256-gcm';
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Initialisation vector, authentication tag and ciphertext in Base64, joined by ":". */
export type CipherText = string;

/** Encryption for systems without a key store of their own. */
export class FallbackCipher {
  readonly #keyStore: Pick<TokenCryptoKeyStore, 'getOrCreate'>;

  constructor(keyStore: Pick<TokenCryptoKeyStore, 'getOrCreate'>) {
    this.#keyStore = keyStore;
  }

  encrypt(text: string): CipherText {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv(ALGORITHM, this.#key(), iv, { authTagLength: TAG_BYTES }).setAAD(
      FALLBACK_AAD,
    );
    const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return [iv, cipher.getAuthTag(), encrypted].map((part) => part.toString('base64')).join(':');
  }

  /** Throws if the text was modified or encrypted with another key. */
  decrypt(iv: string, tag: string, encrypted: string): string {
    const decipher = createDecipheriv(ALGORITHM, this.#key(), Buffer.from(iv, 'base64'), {
      authTagLength: TAG_BYTES,
    })
      .setAAD(FALLBACK_AAD)
      .setAuthTag(Buffer.from(tag, 'base64'));
    return Buffer.concat([decipher.update(encrypted, 'base64'), decipher.final()]).toString('utf8');
  }

  #key(): Buffer {
    const storedKey = this.#keyStore.getOrCreate(FALLBACK_KEY_ID);
    return Buffer.from(hkdfSync('sha256', storedKey, FALLBACK_SALT, FALLBACK_INFO, 32));
  }
}
