import { expect, test } from 'vitest';
import { openAccounts, shopAccount } from './testing/open-accounts.ts';

test('a password that was copied to the account of somebody else opens nothing there', () => {
  using opened = openAccounts();
  const { database, accounts, mina, jun } = opened;
  accounts.keep(mina, shopAccount, 'of Mina');
  accounts.keep(jun, shopAccount, 'of Jun');
  database.sql.run`
    update database_accounts
    set password = (select password from database_accounts where account_id = ${mina})
    where account_id = ${jun}`;
  expect(accounts.loginOf(mina, shopAccount).password).toBe('of Mina');
  expect(() => accounts.loginOf(jun, shopAccount)).toThrow('login');
});

test('what turns out about an account says nothing about the one that has replaced it', () => {
  using opened = openAccounts();
  const { accounts, mina } = opened;
  const replacing = { ...shopAccount, username: 'accounting' };
  accounts.keep(mina, replacing, 'secret');
  accounts.update(mina, { ...shopAccount, databases: [{ name: 'payroll', state: 'ready' }] });
  expect(accounts.ofAccount(mina)).toEqual([replacing]);
  accounts.update(mina, { ...replacing, state: 'no_access' });
  expect(accounts.ofAccount(mina)).toEqual([{ ...replacing, state: 'no_access' }]);
});
