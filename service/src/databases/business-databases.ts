import type {
  DatabaseFailure,
  DatabaseServer,
  DatabaseSignIn,
  DatabaseState,
} from '#shared/service-api/databases.ts';
import type { AccountStore } from '../accounts/account-store.ts';
import type { DatabaseSettings, OfferedServer } from '../settings/database-settings.ts';
import type { DatabaseAccount, DatabaseAccountStore } from './account-store.ts';
import { DatabaseRefusal, DatabaseSession, type Login } from './database-session.ts';
import { SampleServer } from './sample-server/sample-server.ts';
import { readStructure } from './structure/read-structure.ts';
import type { Structure } from './structure/structure.ts';

/** A server that is offered now, and how to reach it. */
interface Offer {
  id: string;
  name: string;
  reach(): Promise<OfferedServer>;
}

/** A database that somebody can ask with their own account. */
export interface ConnectedDatabase {
  server: string;
  name: string;
  /** Whether it has just failed, or the account has to be signed in again: opening it fails at once. */
  isPaused: boolean;
  /** Once it has been read. */
  structure: Structure | undefined;
  /** Rejects with a `DatabaseRefusal`, as a session does. */
  readStructure(signal: AbortSignal): Promise<Structure>;
  open(signal: AbortSignal): Promise<DatabaseSession>;
}

/** After so long new tables are looked for. */
const STRUCTURE_MS = 10 * 60_000;
/** A server that gave no answer is left alone for so long, so that nobody waits for it with each question. */
const PAUSE_MS = 60_000;

/** The database servers that the company offers, and everybody's own accounts there. */
export class BusinessDatabases implements AsyncDisposable {
  readonly #accounts: DatabaseAccountStore;
  readonly #people: AccountStore;
  readonly #settings: DatabaseSettings;
  readonly #offers: readonly Offer[];
  readonly #sample = new SampleServer();
  /** By account, server and database. */
  readonly #structures = new Map<string, { structure: Structure; readAt: number }>();
  readonly #collecting = new Set<string>();
  readonly #silentSince = new Map<string, number>();

  constructor(accounts: DatabaseAccountStore, people: AccountStore, settings: DatabaseSettings) {
    this.#accounts = accounts;
    this.#people = people;
    this.#settings = settings;
    const { servers, hasSampleServer } = settings;
    const sample = { id: this.#sample.id, name: this.#sample.name, reach: () => this.#sample.offer() };
    const named = servers
      .filter(({ isStopped }) => !isStopped)
      .map((server) => ({ id: server.id, name: server.name, reach: async () => server }));
    this.#offers = hasSampleServer ? [...named, sample] : named;
  }

  /** Why somebody may not use business databases, if they may not. */
  refusalFor(accountId: number): DatabaseFailure['error_code'] | undefined {
    const { isEnabled, onlyFor } = this.#settings;
    if (!isEnabled) return 'databases_disabled';
    const email = this.#people.byId(accountId)?.email.toLowerCase();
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
    const stopped = accounts
      .filter(({ server_id }) => !this.#offerOf(server_id))
      .map((account) => {
        const { server_id: id, server_name: name } = account;
        return this.#describe(accountId, { id, name, state: 'stopped' }, account);
      });
    return [...offered, ...stopped];
  }

  /** Rejects with a `DatabaseRefusal` if the server does, and keeps the account that was there then. */
  async signIn(accountId: number, serverId: string, signIn: DatabaseSignIn): Promise<void> {
    const offer = this.#offerOf(serverId);
    if (!offer) throw new DatabaseRefusal('unavailable');
    const { username, password } = signIn;
    const initial_database = signIn.initial_database || null;
    const found = await findDatabases(await offer.reach(), signIn, initial_database);
    const account = { server_id: serverId, server_name: offer.name, username, initial_database };
    this.#forget(accountId, serverId);
    this.#accounts.keep(accountId, { ...account, ...found, verified_at: now() }, password);
  }

  /** Asks the server anew how the account stands. */
  async check(accountId: number, serverId: string): Promise<void> {
    const offer = this.#offerOf(serverId);
    const account = this.#accountOf(accountId, serverId);
    if (!offer || !account) return;
    this.#forget(accountId, serverId);
    try {
      const login = this.#loginOf(accountId, account);
      const { state, databases } = await findDatabases(await offer.reach(), login, account.initial_database);
      const isReady = new Set(account.databases.flatMap((one) => (one.state === 'ready' ? one.name : [])));
      const known = databases.map((one) =>
        isReady.has(one.name) ? { ...one, state: 'ready' as const } : one,
      );
      this.#accounts.update(accountId, { ...account, state, databases: known, verified_at: now() });
    } catch (error) {
      this.#noteRefusal(accountId, serverId, error);
    }
  }

  signOut(accountId: number, serverId: string): void {
    this.#forget(accountId, serverId);
    this.#accounts.remove(accountId, serverId);
  }

  /** What somebody can ask at the moment. */
  connected(accountId: number): ConnectedDatabase[] {
    if (this.refusalFor(accountId)) return [];
    return this.#accounts.ofAccount(accountId).flatMap((account) => {
      const offer = this.#offerOf(account.server_id);
      if (!offer) return [];
      return account.databases.flatMap(({ name, state }) =>
        state === 'no_access' ? [] : this.#connect(accountId, account, offer, name),
      );
    });
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#sample[Symbol.asyncDispose]();
  }

  #connect(accountId: number, account: DatabaseAccount, offer: Offer, name: string): ConnectedDatabase {
    const key = keyOf(accountId, offer.id, name);
    const known = this.#structures.get(key);
    const isSilent = Date.now() < (this.#silentSince.get(offer.id) ?? 0) + PAUSE_MS;
    const isPaused = isSilent || account.state === 'login_expired';
    const open = async (signal: AbortSignal) => {
      if (isPaused) throw new DatabaseRefusal(isSilent ? 'unavailable' : 'login');
      try {
        const login = this.#loginOf(accountId, account);
        return await DatabaseSession.open(await offer.reach(), login, name, signal);
      } catch (error) {
        signal.throwIfAborted();
        this.#noteRefusal(accountId, offer.id, error, name);
        throw error;
      }
    };
    const collect = async (signal: AbortSignal) => {
      await using session = await open(signal);
      try {
        const structure = await readStructure(session);
        this.#structures.set(key, { structure, readAt: Date.now() });
        this.#noteDatabase(accountId, offer.id, name, structure.size > 0 ? 'ready' : 'no_access');
        return structure;
      } catch (error) {
        signal.throwIfAborted();
        this.#noteDatabase(accountId, offer.id, name, 'unavailable');
        throw error;
      }
    };
    return {
      server: offer.name,
      name,
      isPaused,
      structure: known && Date.now() < known.readAt + STRUCTURE_MS ? known.structure : undefined,
      open,
      readStructure: async (signal) => {
        this.#collecting.add(key);
        return collect(signal).finally(() => this.#collecting.delete(key));
      },
    };
  }

  #offerOf(serverId: string): Offer | undefined {
    return this.#offers.find(({ id }) => id === serverId);
  }

  #accountOf(accountId: number, serverId: string): DatabaseAccount | undefined {
    return this.#accounts.ofAccount(accountId).find(({ server_id }) => server_id === serverId);
  }

  #loginOf(accountId: number, { server_id, username }: DatabaseAccount): Login {
    const password = this.#accounts.passwordOf(accountId, server_id);
    if (password === undefined) throw new DatabaseRefusal('login');
    return { username, password };
  }

  /** What a server answers says how the account stands there, or only how one of its databases does. */
  #noteRefusal(accountId: number, serverId: string, error: unknown, database?: string): void {
    if (!(error instanceof DatabaseRefusal)) throw error;
    if (error.reason === 'permission' && database) {
      this.#noteDatabase(accountId, serverId, database, 'no_access');
      return;
    }
    if (error.reason === 'unavailable') this.#silentSince.set(serverId, Date.now());
    const account = this.#accountOf(accountId, serverId);
    if (account) this.#accounts.update(accountId, { ...account, state: states[error.reason] });
  }

  #noteDatabase(accountId: number, serverId: string, database: string, state: DatabaseState): void {
    const account = this.#accountOf(accountId, serverId);
    if (!account) return;
    const databases = account.databases.map((one) => (one.name === database ? { ...one, state } : one));
    const isEmpty = databases.every((one) => one.state === 'no_access');
    this.#accounts.update(accountId, { ...account, databases, state: isEmpty ? 'no_access' : 'ready' });
  }

  #forget(accountId: number, serverId: string): void {
    this.#silentSince.delete(serverId);
    const prefix = keyOf(accountId, serverId, '');
    for (const key of this.#structures.keys()) if (key.startsWith(prefix)) this.#structures.delete(key);
  }

  #describe(
    accountId: number,
    server: Pick<DatabaseServer, 'id' | 'name' | 'state'>,
    account?: DatabaseAccount,
  ): DatabaseServer {
    const { username = null, verified_at = null, databases = [] } = account ?? {};
    return {
      ...server,
      username,
      verified_at,
      databases: databases.map(({ name, state }) => ({
        name,
        state: this.#collecting.has(keyOf(accountId, server.id, name)) ? 'collecting' : state,
      })),
    };
  }
}

const states = { login: 'login_expired', permission: 'no_access', unavailable: 'unavailable' } as const;

function keyOf(accountId: number, serverId: string, database: string): string {
  return JSON.stringify([accountId, serverId]) + database;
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
    await using session = await DatabaseSession.open(server, login, initial ?? server.database);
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
