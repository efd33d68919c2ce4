/*
 * Gives tests a database of their own in a temporary folder, with two people signed up and a store
 * for their database accounts. Callers declare the result with "using", so that the database is
 * closed and the folder deleted when the test ends, even if it fails.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { AccountStore } from '../../accounts/account-store.ts';
import { openDatabase } from '../../storage/database.ts';
import { type DatabaseAccount, DatabaseAccountStore } from '../account-store.ts';
import { PasswordCipher } from '../password-cipher.ts';

/** The accounts of two people, and what the service keeps of those that they have on database servers. */
export function openAccounts() {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-accounts-'));
  const database = openDatabase(folder);
  const people = new AccountStore(database);
  // The cast relies on create returning the new person, which takes an address not used before.
  const signUp = (email: string) =>
    people.create({ email, username: email, password_hash: null, language: 'en', is_email_verified: 1 })
      ?.id as number;
  return {
    folder,
    database,
    people,
    accounts: new DatabaseAccountStore(database, new PasswordCipher(folder)),
    mina: signUp('mina@b.example'),
    jun: signUp('jun@b.example'),
    [Symbol.dispose]() {
      database.close();
      rmSync(folder, { recursive: true });
    },
  };
}

/**
 * Holds no password, since tests pass that to the store separately.
 */
export const shopAccount: DatabaseAccount = {
  server_id: 'shop',
  server_name: 'Shop',
  username: 'mina',
  initial_database: null,
  state: 'ready',
  verified_at: null,
  databases: [],
};
