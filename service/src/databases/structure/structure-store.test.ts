import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AccountStore } from '../../accounts/account-store.ts';
import { openDatabase } from '../../storage/database.ts';
import { DatabaseAccountStore } from '../account-store.ts';
import { PasswordCipher } from '../password-cipher.ts';
import type { Table } from './structure.ts';
import { StructureStore } from './structure-store.ts';

const table: Table = {
  id: 1,
  schema: 'public',
  name: 'orders',
  comment: null,
  columns: [],
  key: [],
  references: [],
};

test('what is known of a database is kept until its account is replaced or removed', () => {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-structures-'));
  const database = openDatabase(folder);
  const person = { email: 'a@b.example', username: 'A', password_hash: null, language: 'en' } as const;
  const accountId = new AccountStore(database).create({ ...person, is_email_verified: 1 })?.id ?? 0;
  const accounts = new DatabaseAccountStore(database, new PasswordCipher(folder));
  const signIn = () =>
    accounts.keep(
      accountId,
      {
        server_id: 'shop',
        server_name: 'Shop',
        username: 'mina',
        initial_database: null,
        state: 'ready',
        verified_at: null,
        databases: [],
      },
      'secret',
    );
  const key = { accountId, serverId: 'shop', database: 'sales' };
  const structures = new StructureStore(database);
  const known = () => [structures, new StructureStore(database)].map((one) => one.get(key)?.structure.get(1));

  structures.keep(key, new Map([[1, table]]));
  expect(known()).toEqual([undefined, undefined]);
  signIn();
  structures.keep(key, new Map([[1, table]]));
  expect(known()).toEqual([table, table]);
  signIn();
  expect(known()).toEqual([undefined, undefined]);
  structures.keep(key, new Map([[1, table]]));
  accounts.remove(accountId, 'shop');
  expect(known()).toEqual([undefined, undefined]);

  database.close();
  rmSync(folder, { recursive: true });
});
