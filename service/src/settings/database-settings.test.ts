import { expect, test } from 'vitest';
import { DatabaseSettings } from './database-settings.ts';

const named = (...ids: string[]) => ({
  servers: ids.map((id) => ({ id, name: id, host: 'db.example.com' })),
});

test('no two database servers share an id, by which accounts are known', () => {
  expect(DatabaseSettings.safeParse(named('shop', 'stock')).success).toBe(true);
  expect(DatabaseSettings.safeParse(named('shop', 'shop')).success).toBe(false);
  expect(DatabaseSettings.safeParse(named('sample')).success).toBe(false);
});
