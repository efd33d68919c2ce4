import { AppError } from '#shared/errors/app-error.ts';
import { componentLog } from '../../../core/diagnostics/component-log.ts';
import { toErrorContext } from '../error-context.ts';
import { FallbackCipher } from './fallback-cipher.ts';
import type { TokenCryptoKeyStore } from './key-store.ts';
import { parseStoredCookie, type StoredCookie } from './stored-cookie.ts';
import { SystemEncryption, type SystemEncryptionPlatform } from './system-encryption.ts';
import type { AuthTokenRepository } from './token-repository.ts';

const SAFE_PREFIX = 'safe:v1:';
const FALLBACK_PREFIX = 'fallback:v1:';
const LEGACY_PREFIX = 'v1:';

type TokenName = 'refresh_token' | 'access_token';
type PayloadKind = 'safe_storage' | 'fallback' | 'legacy' | 'plain';

/** The access token may be missing. */
interface Tokens {
  refreshToken: string;
  accessToken: string | null;
}

/**
 * Stores the sign-in encrypted. Each value names its encryption; values that can't be decrypted count as
 * missing, and the user signs in again.
 */
export class TokenVault {
  readonly #log = componentLog('auth', 'token-vault');
  readonly #repository: AuthTokenRepository;
  readonly #system: SystemEncryption;
  readonly #fallback: FallbackCipher;

  constructor(
    repository: AuthTokenRepository,
    keyStore: Pick<TokenCryptoKeyStore, 'getOrCreate'>,
    platform?: SystemEncryptionPlatform,
  ) {
    this.#repository = repository;
    this.#system = new SystemEncryption(this.#log, platform);
    this.#fallback = new FallbackCipher(keyStore);
  }

  setCookies(refreshCookie: StoredCookie, accessCookie?: StoredCookie): void {
    const cookies: Tokens = {
      refreshToken: JSON.stringify(refreshCookie),
      accessToken: accessCookie ? JSON.stringify(accessCookie) : null,
    };
    const safe = this.#encryptSafely(cookies);
    const storageBackend = safe ? 'safe_storage' : 'fallback';
    this.#log.info('token_vault_storage_selected', { storageBackend });
    this.#repository.set({
      ...(safe ?? this.#encryptWithFallback(cookies)),
      fallbackRefreshToken: null,
      fallbackAccessToken: null,
      storageBackend,
    });
  }

  getCookies(): { refreshCookie?: StoredCookie; accessCookie?: StoredCookie } {
    const row = this.#repository.get();
    if (!row) {
      this.#log.info('token_vault_empty');
      return {};
    }
    this.#log.info('token_vault_row_found', {
      storageBackend: row.storageBackend,
      hasAccessToken: row.accessToken !== null,
      hasFallbackRefreshToken: row.fallbackRefreshToken !== null,
      hasFallbackAccessToken: row.fallbackAccessToken !== null,
      updatedAt: row.updatedAt,
    });
    const refreshCookie = this.#restore('refresh_token', row.refreshToken, row.fallbackRefreshToken);
    const accessCookie = this.#restore('access_token', row.accessToken, row.fallbackAccessToken);
    this.#log.info('token_vault_restore_result', {
      hasRefreshToken: refreshCookie !== undefined,
      hasAccessToken: accessCookie !== undefined,
    });
    return { refreshCookie, accessCookie };
  }

  clear(): void {
    this.#repository.clear();
  }

  /** Encrypts both tokens in the same way. */
  #encryptSafely({ refreshToken, accessToken }: Tokens): Tokens | undefined {
    const refresh = this.#system.encrypt(refreshToken, 'refresh_token');
    const access = accessToken === null ? null : this.#system.encrypt(accessToken, 'access_token');
    if (refresh !== undefined && access !== undefined) {
      return { refreshToken: SAFE_PREFIX + refresh, accessToken: access && SAFE_PREFIX + access };
    }
    this.#log.warn('token_vault_safe_storage_store_fallback_selected', {
      hasSafeRefreshToken: refresh !== undefined,
      hasSafeAccessToken: typeof access === 'string',
      accessTokenRequired: accessToken !== null,
    });
    return undefined;
  }

  #encryptWithFallback({ refreshToken, accessToken }: Tokens): Tokens {
    try {
      return {
        refreshToken: FALLBACK_PREFIX + this.#fallback.encrypt(refreshToken),
        accessToken: accessToken && FALLBACK_PREFIX + this.#fallback.encrypt(accessToken),
      };
    } catch (cause) {
      this.#log.error('token_vault_fallback_encrypt_failed', { error: toErrorContext(cause) });
      const encrypted = { hasRefreshToken: false, hasAccessToken: false };
      this.#log.error('token_vault_encrypt_failed', encrypted);
      throw new AppError({
        code: ['TokenVault', 'Encrypt'],
        message: '토큰 암호화 저장 실패',
        ...encrypted,
        cause,
      });
    }
  }

  #restore(tokenName: TokenName, primary: string | null, second: string | null): StoredCookie | undefined {
    const text = primary === null ? undefined : this.#recover(tokenName, primary, second);
    if (!text) return undefined;
    const cookie = parseStoredCookie(text);
    if (cookie) return cookie;
    this.#log.warn('token_vault_legacy_cookie_payload_used', { tokenName });
    return { name: tokenName, value: text, path: '/', httpOnly: true };
  }

  #recover(tokenName: TokenName, primary: string, second: string | null): string | undefined {
    const text = this.#decrypt(primary);
    if (text || second === null || second === primary) return text;

    const fallbackBackend = kindOf(second);
    this.#log.warn('token_vault_primary_decrypt_failed_try_fallback', {
      tokenName,
      primaryBackend: kindOf(primary),
      fallbackBackend,
    });
    const secondText = this.#decrypt(second);
    this.#log.info('token_vault_fallback_decrypt_result', {
      tokenName,
      success: Boolean(secondText),
      fallbackBackend,
    });
    return secondText;
  }

  #decrypt(payload: string): string | undefined {
    switch (kindOf(payload)) {
      case 'safe_storage':
        return this.#system.decrypt(payload.slice(SAFE_PREFIX.length));
      case 'fallback':
        return this.#decryptWithFallback(payload.slice(FALLBACK_PREFIX.length));
      case 'legacy':
        this.#log.warn('token_vault_legacy_payload_unreadable');
        return undefined;
      case 'plain':
        return payload;
    }
  }

  #decryptWithFallback(encrypted: string): string | undefined {
    const [iv, tag, text] = encrypted.split(':');
    if (!iv || !tag || !text) {
      this.#log.error('token_vault_fallback_payload_invalid');
      return undefined;
    }
    try {
      return this.#fallback.decrypt(iv, tag, text);
    } catch (error) {
      this.#log.error('token_vault_fallback_decrypt_failed', { error: toErrorContext(error) });
      return undefined;
    }
  }
}

function kindOf(payload: string): PayloadKind {
  if (payload.startsWith(SAFE_PREFIX)) return 'safe_storage';
  if (payload.startsWith(FALLBACK_PREFIX)) return 'fallback';
  return payload.startsWith(LEGACY_PREFIX) ? 'legacy' : 'plain';
}
