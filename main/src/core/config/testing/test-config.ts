import { DatabaseSync } from 'node:sqlite';
import type { SettingKey } from '#shared/settings/user-settings.ts';
import { ConfigRepository } from '../config-repository.ts';
import { ConfigService } from '../config-service.ts';

/** The real service with an in-memory database, for a signed-in user. Values may have any form, as stored ones do. */
export function createTestConfig(values: Partial<Record<SettingKey, unknown>> = {}): ConfigService {
  const repository = new ConfigRepository({ db: new DatabaseSync(':memory:') });
  const config = new ConfigService(repository, { isGranted: true, accountId: 1 });
  for (const [key, value] of Object.entries(values)) config.set(key as SettingKey, value as never);
  return config;
}
