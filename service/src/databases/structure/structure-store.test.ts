/*
 * Checks that a stored structure lives only as long as the account on the server that it was read
 * with.
 */
import { expect, test } from 'vitest';
import { openAccounts, shopAccount } from '../testing/open-accounts.ts';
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
  using opened = openAccounts();
  const { database, accounts, mina } = opened;
  const signIn = () => accounts.keep(mina, shopAccount, 'secret');
  const key = { accountId: mina, serverId: 'shop', database: 'sales' };
  const structures = new StructureStore(database);
  // Asks two stores: one that may still remember the structure, and a new one that has to read the
  // database. Both have to agree.
  const known = () => [structures, new StructureStore(database)].map((one) => one.get(key)?.structure.get(1));

  // Nobody has signed in yet, so nothing may be stored.
  structures.keep(key, new Map([[1, table]]));
  expect(known()).toEqual([undefined, undefined]);
  signIn();
  structures.keep(key, new Map([[1, table]]));
  expect(known()).toEqual([table, table]);
  // Signing in again replaces the account, which has to forget the structure too.
  signIn();
  expect(known()).toEqual([undefined, undefined]);
  structures.keep(key, new Map([[1, table]]));
  accounts.remove(mina, 'shop');
  expect(known()).toEqual([undefined, undefined]);
});
