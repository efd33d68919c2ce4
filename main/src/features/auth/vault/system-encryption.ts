import { app, safeStorage } from 'electron';
import type { ComponentLog } from '../../../core/diagnostics/component-log.ts';
import { toErrorContext } from '../error-context.ts';

export interface SystemEncryptionPlatform {
  isReady(): boolean;
  isEncryptionAvailable(): boolean;
  encryptString(text: string): Buffer;
  decryptString(encrypted: Buffer): string;
}

type Operation = 'encrypt' | 'decrypt';

/**
 * Electron's `safeStorage`. It may become unavailable at any time, so errors are returned as missing values.
 */
export class SystemEncryption {
  readonly #log: ComponentLog;
  readonly #platform: SystemEncryptionPlatform;

  constructor(log: ComponentLog, platform: SystemEncryptionPlatform = electronPlatform) {
    this.#log = log;
    this.#platform = platform;
  }

  encrypt(text: string, tokenName: string): string | undefined {
    if (!this.#isAvailable('encrypt')) return undefined;
    try {
      return this.#platform.encryptString(text).toString('base64');
    } catch (error) {
      this.#log.warn('token_vault_safe_storage_encrypt_failed', { tokenName, ...toErrorContext(error) });
      return undefined;
    }
  }

  decrypt(encrypted: string): string | undefined {
    if (!this.#isAvailable('decrypt')) return undefined;
    try {
      return this.#platform.decryptString(Buffer.from(encrypted, 'base64'));
    } catch (error) {
      this.#log.warn('token_vault_safe_storage_decrypt_failed', toErrorContext(error));
      return undefined;
    }
  }

  #isAvailable(operation: Operation): boolean {
    try {
      const isReady = this.#platform.isReady();
      if (isReady && this.#platform.isEncryptionAvailable()) return true;
      const reason = isReady ? 'safe_storage_unavailable' : 'app_not_ready';
      this.#log.warn('token_vault_safe_storage_unavailable', { operation, reason });
    } catch (error) {
      this.#log.warn('token_vault_safe_storage_availability_failed', { operation, ...toErrorContext(error) });
    }
    return false;
  }
}

const electronPlatform: SystemEncryptionPlatform = {
  isReady: () => app.isReady(),
  isEncryptionAvailable: () => safeStorage.isEncryptionAvailable(),
  encryptString: (text) => safeStorage.encryptString(text),
  decryptString: (encrypted) => safeStorage.decryptString(encrypted),
};
