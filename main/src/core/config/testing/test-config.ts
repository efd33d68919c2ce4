import { DatabaseSync } from 'node:sqlite';
import type { SettingKey } from '#shared/settings/user-settings.ts';
import { ConfigRepository } from '../config-repository.ts';
import { ConfigService } from '../config-service.ts';

/** The real service with an in-memory database. Values may have any form, as stored ones do. */
export function createTestConfig(values: Partial<Record<SettingKey, unknown>> = {}): ConfigService {
  const config = new ConfigService(new ConfigRepository({ db: new DatabaseSync(':memory:') }));
  for (const [key, value] of Object.entries(values)) config.set(key as SettingKey, value as never);
  return config;
}
