/*
 * Decides who may use business databases, keeps people's sign-ins to the offered servers and hands
 * out the databases that a question can reach. Signing in and checking ask the server itself and
 * store what it says; listing servers and databases then answers from the store without waiting
 * for a server. Structures that have grown old are read again in the background, one after
 * another, and disposal stops that work before it closes the sample server.
 */
import type { DatabaseFailure, DatabaseServer, DatabaseSignIn } from '#shared/service-api/databases.ts';
import type { AccountStore } from '../accounts/account-store.ts';
import type { DatabaseSettings, OfferedServer } from '../settings/database-settings.ts';
import type { Database } from '../storage/database.ts';
import { type DatabaseAccount, DatabaseAccountStore } from './account-store.ts';
import { ConnectedDatabase, type DatabaseNeeds, markOf, type Offer } from './connected-database.ts';
import { DatabaseRefusal, DatabaseSession, type Login } from './database-session.ts';
import { PasswordCipher } from './password-cipher.ts';
import { SampleServer } from './sample-server/sample-server.ts';
import { StructureStore } from './structure/structure-store.ts';

interface Needs {
  database: Database;
  /** Where the service keeps its data. */
  folder: string;
  accounts: AccountStore;
  settings: DatabaseSettings;
}

/** The database servers that the company offers, and everybody's own accounts there. */
export class BusinessDatabases implements AsyncDisposable {
  readonly #accounts: DatabaseAccountStore;
  readonly #people: AccountStore;
  readonly #settings: DatabaseSettings;
  /**
   * Built once and then reused, because the Offer objects themselves are keys of silentSince: a
   * fresh copy of an offer would not be recognised as paused.
   */
  readonly #offers: readonly Offer[];
  readonly #sample = new SampleServer();
  readonly #connecting: DatabaseNeeds;
  readonly #closing = new AbortController();
  /**
   * The end of a chain of background readings. Each new one is appended, so they never run side by
   * side, and disposal can wait for the last.
   */
  #refreshed = Promise.resolve();

  constructor({ database, folder, accounts, settings }: Needs) {
    this.#accounts = new DatabaseAccountStore(database, new PasswordCipher(folder));
    this.#people = accounts;
    this.#settings = settings;
    // A stopped server gets no offer. An account that was stored for it stays, and servers lists
    // it as stopped for that reason.
    const offered = settings.servers.filter(({ isStopped }) => !isStopped);
    const named = offered.map((server) => ({ ...server, reach: async () => server }));
    this.#offers = settings.hasSampleServer ? [...named, this.#sample] : named;
    // Shared by the ConnectedDatabase objects, which are made anew on each call of connected: a
    // failure seen by one of them has to pause the next one too.
    this.#connecting = {
      accounts: this.#accounts,
      structures: new StructureStore(database),
      silentSince: new Map(),
      collecting: new Set(),
    };
  }

  get patienceMs(): DatabaseSettings['patienceMs'] {
    return this.#settings.patienceMs;
  }

  /** Why somebody may not use business databases, if they may not. */
  refusalFor(accountId: number): DatabaseFailure['error_code'] | undefined {
    const { isEnabled, onlyFor } = this.#settings;
    if (!isEnabled) return 'databases_disabled';
    // For an unknown account the address is undefined and matches no entry, so a list in onlyFor
    // keeps it out.
    const email = this.#people.byId(accountId)?.email.toLowerCase();
    // Without a list everybody is allowed, but an empty list allows nobody.
    const isAllowed = !onlyFor || onlyFor.some((one) => one.toLowerCase() === email);
    return isAllowed ? undefined : 'databases_not_allowed';
  }

  /** Also those that are no longer offered to whoever has an account there. */
  servers(accountId: number): DatabaseServer[] {
    const accounts = this.#accounts.ofAccount(accountId);
    const offered = this.#offers.map(({ id, name }) => {
      const account = accounts.find(({ server_id }) => server_id === id);
      return this.#describe(accountId, { id, name, state: account?.state ?? 'login_required' }, account);
    });
    const stopped = accounts.filter(({ server_id }) => !this.#offerOf(server_id));
    return [
      ...offered,
      ...stopped.map((account) => {
        const { server_id: id, server_name: name } = account;
        return this.#describe(accountId, { id, name, state: 'stopped' }, account);
      }),
    ];
  }

  /** Rejects with a `DatabaseRefusal` if the server does, and keeps the account that was there then. */
  async signIn(accountId: number, serverId: string, signIn: DatabaseSignIn): Promise<void> {
    const offer = this.#offerOf(serverId);
    if (!offer) throw new DatabaseRefusal('unavailable');
    const { username, password } = signIn;
    // An empty name counts as none, so that findDatabases falls back to the usual database of the
    // server.
    const initial_database = signIn.initial_database || null;
    const found = await findDatabases(await offer.reach(), signIn, initial_database);
    const account = { server_id: serverId, server_name: offer.name, username, initial_database };
    // The server has just answered, so its databases should not stay paused for the rest of the
    // minute. This lifts the pauses of the other servers as well; one that still fails is paused
    // again at its next attempt.
    this.#connecting.silentSince.clear();
    this.#accounts.keep(accountId, { ...account, ...found, verified_at: now() }, password);
  }

  /** Asks the server anew how the account stands. */
  async check(accountId: number, serverId: string): Promise<void> {
    const offer = this.#offerOf(serverId);
    const account = this.#accounts.ofAccount(accountId).find(({ server_id }) => server_id === serverId);
    if (!offer || !account) return;
    try {
      const login = this.#accounts.loginOf(accountId, account);
      const found = await findDatabases(await offer.reach(), login, account.initial_database);
      // The fresh list calls every database pending. One that was ready keeps that state, while
      // one with no_access goes back to pending and gets another try; a database that the server
      // no longer lists is dropped.
      const known = new Map(account.databases.map((one) => [one.name, one]));
      // What could not be read may have become readable.
      const databases = found.databases.map((one) =>
        known.get(one.name)?.state === 'ready' ? { ...one, state: 'ready' as const } : one,
      );
      this.#connecting.silentSince.clear();
      // The order of the spreads matters: found replaces the old state, such as login_expired, and
      // the merged databases then replace the plain list in found.
      this.#accounts.update(accountId, { ...account, ...found, databases, verified_at: now() });
    } catch (error) {
      if (!(error instanceof DatabaseRefusal)) throw error;
      // A refusal is stored and not thrown, so the caller learns of it from the state in servers.
      // Other errors are passed on.
      this.#accounts.noteRefusal(accountId, serverId, error);
    }
  }

  signOut(accountId: number, serverId: string): void {
    this.#accounts.remove(accountId, serverId);
  }

  /** What somebody can ask at the moment. */
  connected(accountId: number): ConnectedDatabase[] {
    if (this.refusalFor(accountId)) return [];
    const connected = this.#accounts.ofAccount(accountId).flatMap((account) => {
      const offer = this.#offerOf(account.server_id);
      // Without an offer this is empty, so the cast below never meets undefined. Pending databases
      // are included, since their structure may simply not have been read yet.
      const readable = offer ? account.databases.filter(({ state }) => state !== 'no_access') : [];
      return readable.map(
        ({ name }) => new ConnectedDatabase(this.#connecting, accountId, account, offer as Offer, name),
      );
    });
    // A structure that was never read does not count as outdated, so this loop renews known ones
    // only. Paused databases are left out because opening them would be refused at once.
    for (const database of connected)
      if (database.isOutdated && !database.isPaused) this.#readAgain(database);
    return connected;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    // The order matters: after the abort the waiting readings do nothing and the running one is
    // told to stop. The sample server closes last, as a reading may still be using it.
    this.#closing.abort();
    await this.#refreshed;
    await this.#sample[Symbol.asyncDispose]();
  }

  /** Nobody waits for it: what is known will do until then. */
  #readAgain(database: ConnectedDatabase): void {
    const { signal } = this.#closing;
    // Failures are swallowed inside the step; a rejected chain would skip all later readings and
    // make disposal reject.
    this.#refreshed = this.#refreshed.then(async () => {
      if (!signal.aborted) await database.readStructure(signal).catch(() => {});
    });
  }

  #offerOf(serverId: string): Offer | undefined {
    return this.#offers.find(({ id }) => id === serverId);
  }

  #describe(
    accountId: number,
    server: Pick<DatabaseServer, 'id' | 'name' | 'state'>,
    account?: DatabaseAccount,
  ): DatabaseServer {
    // Without an account the server is described with nulls and an empty list of databases.
    const { username = null, verified_at = null, databases = [] } = account ?? {};
    // The mark is built from the same three values as in readStructure, so a database shows as
    // collecting just while it is being read, and with its stored state afterwards.
    const isCollecting = (database: string) =>
      this.#connecting.collecting.has(markOf({ accountId, serverId: server.id, database }));
    return {
      ...server,
      username,
      verified_at,
      databases: databases.map(({ name, state }) => ({
        name,
        state: isCollecting(name) ? 'collecting' : state,
      })),
    };
  }
}

function now(): string {
  return new Date().toISOString();
}

/** Signs in and lists the databases that the account may connect to. */
async function findDatabases(
  server: OfferedServer,
  login: Login,
  initial: string | null,
): Promise<Pick<DatabaseAccount, 'state' | 'databases'>> {
  try {
    // PostgreSQL needs some database to connect to, but pg_database lists those of the whole
    // server, whichever one is open.
    await using session = await DatabaseSession.open(server, login, initial ?? server.database);
    const databases = await session.query<{ name: string }>(
      `select datname as name from pg_database
      where datallowconn and not datistemplate and has_database_privilege(datname, 'connect')
      order by datname`,
    );
    // The right to connect does not tell whether there are tables to read, so each starts as
    // pending until readStructure notes ready or no_access.
    return { state: 'ready', databases: databases.map(({ name }) => ({ name, state: 'pending' })) };
  } catch (error) {
    // The server knows the account, but not in its usual database: people have to name another.
    if (!initial && error instanceof DatabaseRefusal && error.reason === 'permission')
      return { state: 'no_access', databases: [] };
    throw error;
  }
}
