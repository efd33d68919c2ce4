import type { DatabaseServer, DatabaseSignIn } from '#shared/service-api/databases.ts';
import type { DatabaseSettings, OfferedServer } from '../settings/database-settings.ts';
import type { DatabaseAccount, DatabaseAccountStore } from './account-store.ts';
import { DatabaseRefusal, DatabaseSession, type Login } from './database-session.ts';
import { SampleServer } from './sample-server/sample-server.ts';

/** A server that is offered now, and how to reach it. */
interface Offer {
  id: string;
  name: string;
  reach(): Promise<OfferedServer>;
}

/** What a sign-in or a check has found out. */
type Found = Pick<DatabaseAccount, 'state' | 'databases'>;

/** The database servers that the company offers, and everybody's own accounts there. */
export class BusinessDatabases implements AsyncDisposable {
  readonly #accounts: DatabaseAccountStore;
  readonly #sample = new SampleServer();
  readonly #offers: readonly Offer[];

  constructor(accounts: DatabaseAccountStore, { servers, hasSampleServer }: DatabaseSettings) {
    this.#accounts = accounts;
    const sample = { id: this.#sample.id, name: this.#sample.name, reach: () => this.#sample.offer() };
    const named = servers
      .filter(({ isStopped }) => !isStopped)
      .map((server) => ({ id: server.id, name: server.name, reach: async () => server }));
    this.#offers = hasSampleServer ? [...named, sample] : named;
  }

  /** Also those that are no longer offered to whoever has an account there. */
  servers(accountId: number): DatabaseServer[] {
    const accounts = this.#accounts.ofAccount(accountId);
    const offered = this.#offers.map(({ id, name }) => {
      const account = accounts.find(({ server_id }) => server_id === id);
      return describe(id, name, account?.state ?? 'login_required', account);
    });
    const stopped = accounts
      .filter(({ server_id }) => !this.#offers.some(({ id }) => id === server_id))
      .map((account) => describe(account.server_id, account.server_name, 'stopped', account));
    return [...offered, ...stopped];
  }

  /** Rejects with a `DatabaseRefusal` if the server does, and keeps the account that was there then. */
  async signIn(accountId: number, serverId: string, signIn: DatabaseSignIn): Promise<void> {
    const offer = this.#offerOf(serverId);
    if (!offer) throw new DatabaseRefusal('unavailable');
    const { username, password, initial_database = null } = signIn;
    const found = await findDatabases(await offer.reach(), signIn, initial_database);
    const account = { server_id: serverId, server_name: offer.name, username, initial_database };
    this.#accounts.keep(accountId, { ...account, ...found, verified_at: new Date().toISOString() }, password);
  }

  /** Asks the server anew how the account stands. */
  async check(accountId: number, serverId: string): Promise<void> {
    const offer = this.#offerOf(serverId);
    const account = this.#accounts.ofAccount(accountId).find(({ server_id }) => server_id === serverId);
    if (!offer || !account) return;
    const password = this.#accounts.passwordOf(accountId, serverId);
    if (password === undefined)
      return this.#accounts.update(accountId, { ...account, state: 'login_expired' });
    const login = { username: account.username, password };
    try {
      const { state, databases } = await findDatabases(await offer.reach(), login, account.initial_database);
      const known = databases.map(
        (found) => account.databases.find(({ name }) => name === found.name) ?? found,
      );
      const verified_at = new Date().toISOString();
      this.#accounts.update(accountId, { ...account, state, databases: known, verified_at });
    } catch (error) {
      if (!(error instanceof DatabaseRefusal)) throw error;
      this.#accounts.update(accountId, { ...account, state: states[error.reason] });
    }
  }

  signOut(accountId: number, serverId: string): void {
    this.#accounts.remove(accountId, serverId);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#sample[Symbol.asyncDispose]();
  }

  #offerOf(serverId: string): Offer | undefined {
    return this.#offers.find(({ id }) => id === serverId);
  }
}

const states = { login: 'login_expired', permission: 'no_access', unavailable: 'unavailable' } as const;

function describe(
  id: string,
  name: string,
  state: DatabaseServer['state'],
  account?: DatabaseAccount,
): DatabaseServer {
  const { username = null, verified_at = null, databases = [] } = account ?? {};
  return { id, name, state, username, verified_at, databases };
}

/** Signs in and lists the databases that the account may connect to. */
async function findDatabases(server: OfferedServer, login: Login, initial: string | null): Promise<Found> {
  try {
    await using session = await DatabaseSession.open(server, login, initial || server.database);
    const databases = await session.query<{ name: string }>(
      `select datname as name from pg_database
      where datallowconn and not datistemplate and has_database_privilege(datname, 'connect')
      order by datname`,
    );
    return { state: 'ready', databases: databases.map(({ name }) => ({ name, state: 'pending' })) };
  } catch (error) {
    // The server knows the account, but not in its usual database: people have to name another.
    if (!initial && error instanceof DatabaseRefusal && error.reason === 'permission')
      return { state: 'no_access', databases: [] };
    throw error;
  }
}
