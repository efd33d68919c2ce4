import { AppError } from '#shared/errors/app-error.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { componentLog } from '../../../core/diagnostics/component-log.ts';
import { FallbackCipher } from './fallback-cipher.ts';
import type { TokenCryptoKeyStore } from './key-store.ts';
import { SystemEncryption, type SystemEncryptionPlatform } from './system-encryption.ts';

const log = areaLog('TEXT_VAULT');

const SAFE_PREFIX = 'safe:v1:';

interface Content {
  userId: number;
  text: string;
}

/** Encrypts text that pages store on the disk. Only the user who stored it can read it again. */
export class TextVault {
  readonly #system: SystemEncryption;
  readonly #fallback: FallbackCipher;
  readonly #signedInId: () => number | undefined;

  constructor(
    keyStore: Pick<TokenCryptoKeyStore, 'getOrCreate'>,
    signedInId: () => number | undefined,
    platform?: SystemEncryptionPlatform,
  ) {
    this.#system = new SystemEncryption(componentLog('auth', 'text-vault'), platform);
    this.#fallback = new FallbackCipher(keyStore);
    this.#signedInId = signedInId;
  }

  seal(text: string): string {
    const userId = this.#signedInId();
    if (userId === undefined) {
      throw new AppError({ code: ['TextVault', 'NotSignedIn'], message: 'Nobody is signed in' });
    }
    const content = JSON.stringify({ userId, text } satisfies Content);
    const encrypted = this.#system.encrypt(content, 'text');
    return encrypted === undefined ? this.#fallback.encrypt(content) : SAFE_PREFIX + encrypted;
  }

  /** Null if another user has stored it or the key ring is locked. */
  unseal(sealed: string): string | null {
    try {
      const content = this.#decrypt(sealed);
      if (content === undefined) return null;
      const { userId, text }: Content = JSON.parse(content);
      return userId === this.#signedInId() ? text : null;
    } catch (error) {
      log.warn(error);
      return null;
    }
  }

  #decrypt(sealed: string): string | undefined {
    if (sealed.startsWith(SAFE_PREFIX)) return this.#system.decrypt(sealed.slice(SAFE_PREFIX.length));
    const [iv = '', tag = '', text = ''] = sealed.split(':');
    return this.#fallback.decrypt(iv, tag, text);
  }
}
