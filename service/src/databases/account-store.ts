import { z } from 'zod';
import { DatabaseServer, type DatabaseState } from '#shared/service-api/databases.ts';
import type { Database } from '../storage/database.ts';
import { DatabaseRefusal, type Login } from './database-session.ts';
import type { PasswordCipher } from './password-cipher.ts';

/** Somebody's own account on a database server. */
export interface DatabaseAccount {
  server_id: string;
  /** What the server was called when it was last offered. */
  server_name: string;
  username: string;
  initial_database: string | null;
  state: Exclude<DatabaseServer['state'], 'login_required' | 'stopped'>;
  verified_at: string | null;
  databases: DatabaseServer['databases'];
}

type Row = Omit<DatabaseAccount, 'databases'> & { databases: string };

const DatabaseList = z.array(DatabaseServer.shape.databases.element);

export class DatabaseAccountStore {
  readonly #database: Database;
  readonly #cipher: PasswordCipher;

  constructor(database: Database, cipher: PasswordCipher) {
    this.#database = database;
    this.#cipher = cipher;
  }

  ofAccount(accountId: number): DatabaseAccount[] {
    return this.#database.sql.all<Row>`
      select server_id, server_name, username, initial_database, state, verified_at, databases
      from database_accounts where account_id = ${accountId} order by server_id`.map((row) => ({
      ...row,
      databases: DatabaseList.parse(JSON.parse(row.databases)),
    }));
  }

  /** Throws a `DatabaseRefusal` where the password can't be decrypted any more. */
  loginOf(accountId: number, { server_id, username }: DatabaseAccount): Login {
    const row = this.#database.sql.get<{ password: Uint8Array }>`
      select password from database_accounts where account_id = ${accountId} and server_id = ${server_id}`;
    const password = row && this.#cipher.decrypt(row.password, ownerOf(accountId, server_id));
    if (password === undefined) throw new DatabaseRefusal('login');
    return { username, password };
  }

  /** Replaces the previous account. */
  keep(accountId: number, account: DatabaseAccount, password: string): void {
    const { server_id, server_name, username, initial_database, state, verified_at, databases } = account;
    const encrypted = this.#cipher.encrypt(password, ownerOf(accountId, server_id));
    this.#database.sql.run`
      insert or replace into database_accounts
        (account_id, server_id, server_name, username, password, initial_database, state, verified_at, databases)
      values (${accountId}, ${server_id}, ${server_name}, ${username}, ${encrypted}, ${initial_database},
        ${state}, ${verified_at}, ${JSON.stringify(databases)})`;
  }

  /** Updates the state of an account, unless it has been replaced meanwhile. */
  update(
    accountId: number,
    { server_id, username, state, verified_at, databases }: Omit<DatabaseAccount, 'server_name'>,
  ): void {
    this.#database.sql.run`
      update database_accounts
      set state = ${state}, verified_at = ${verified_at}, databases = ${JSON.stringify(databases)}
      where account_id = ${accountId} and server_id = ${server_id} and username = ${username}`;
  }

  /** Derives the state of an account from the error of a server. */
  noteRefusal(accountId: number, serverId: string, { reason }: DatabaseRefusal): void {
    const account = this.#find(accountId, serverId);
    if (account) this.update(accountId, { ...account, state: states[reason] });
  }

  noteDatabase(accountId: number, serverId: string, database: string, state: DatabaseState): void {
    const account = this.#find(accountId, serverId);
    if (!account) return;
    const databases = account.databases.map((one) => (one.name === database ? { ...one, state } : one));
    const isEmpty = databases.every((one) => one.state === 'no_access');
    this.update(accountId, { ...account, databases, state: isEmpty ? 'no_access' : 'ready' });
  }

  remove(accountId: number, serverId: string): void {
    this.#database.sql.run`
      delete from database_accounts where account_id = ${accountId} and server_id = ${serverId}`;
  }

  #find(accountId: number, serverId: string): DatabaseAccount | undefined {
    return this.ofAccount(accountId).find(({ server_id }) => server_id === serverId);
  }
}

const states = { login: 'login_expired', permission: 'no_access', unavailable: 'unavailable' } as const;

function ownerOf(accountId: number, serverId: string): string {
  return `${accountId} ${serverId}`;
}
