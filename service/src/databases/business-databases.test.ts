/*
 * Checks that the settings decide which databases somebody reaches, even while a working account
 * is still stored for them.
 */
import { expect, test } from 'vitest';
import { DatabaseSettings } from '../settings/database-settings.ts';
import { BusinessDatabases } from './business-databases.ts';
import { openAccounts, shopAccount } from './testing/open-accounts.ts';

// The last row differs from the address of the account in its case only, and still lets it in.
test.each([
  [{}, ['sales']],
  [{ isEnabled: false }, []],
  [{ onlyFor: ['jun@b.example'] }, []],
  [{ onlyFor: ['MINA@b.example'] }, ['sales']],
])(
  'with the settings %j, questions of somebody who has signed in before reach %j',
  async (settings, names) => {
    using opened = openAccounts();
    const { folder, database, people, accounts, mina } = opened;
    accounts.keep(mina, { ...shopAccount, databases: [{ name: 'sales', state: 'ready' }] }, 'secret');
    // The id has to equal the server_id of the stored account, or connected finds no offer for it.
    const servers = [{ id: 'shop', name: 'Shop', host: 'db.example.com' }];
    await using databases = new BusinessDatabases({
      database,
      folder,
      accounts: people,
      settings: DatabaseSettings.parse({ servers, hasSampleServer: false, ...settings }),
    });
    expect(databases.connected(mina).map(({ name }) => name)).toEqual(names);
  },
);
