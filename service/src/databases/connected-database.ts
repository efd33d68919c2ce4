import type { DatabaseState } from '#shared/service-api/databases.ts';
import type { OfferedServer } from '../settings/database-settings.ts';
import type { DatabaseAccount, DatabaseAccountStore } from './account-store.ts';
import { DatabaseRefusal, DatabaseSession } from './database-session.ts';
import { readStructure } from './structure/read-structure.ts';
import type { Structure } from './structure/structure.ts';
import type { KnownStructure, StructureKey, StructureStore } from './structure/structure-store.ts';

/** A configured server, and how to reach it. */
export interface Offer {
  id: string;
  name: string;
  reach(): Promise<OfferedServer>;
}

/** What all databases have in common. */
export interface DatabaseNeeds {
  accounts: DatabaseAccountStore;
  structures: StructureStore;
  /** The times of the last failures of servers, and of databases whose structure could not be read. */
  silentSince: Map<Offer | string, number>;
  /** Whose structure is being read. */
  collecting: Set<string>;
}

/** After this time the structure is read again, since there may be new tables. */
const STRUCTURE_MS = 10 * 60_000;
/** How long a failed server is skipped, so that not every question waits for it. */
const PAUSE_MS = 60_000;

/** A database that somebody can ask with their own account. */
export class ConnectedDatabase {
  readonly server: string;
  readonly name: string;
  /** Whether opening it would fail at once, since it has just failed or the account has to sign in again. */
  readonly isPaused: boolean;
  readonly #needs: DatabaseNeeds;
  readonly #account: DatabaseAccount;
  readonly #offer: Offer;
  readonly #key: StructureKey;
  readonly #known: KnownStructure | undefined;

  constructor(needs: DatabaseNeeds, accountId: number, account: DatabaseAccount, offer: Offer, name: string) {
    this.server = offer.name;
    this.name = name;
    this.#needs = needs;
    this.#account = account;
    this.#offer = offer;
    this.#key = { accountId, serverId: offer.id, database: name };
    this.#known = needs.structures.get(this.#key);
    const isSilent = [offer, markOf(this.#key)].some(
      (one) => Date.now() < (needs.silentSince.get(one) ?? 0) + PAUSE_MS,
    );
    this.isPaused = isSilent || account.state === 'login_expired';
  }

  /** As it was when it was last read, which may be long ago. */
  get structure(): Structure | undefined {
    return this.#known?.structure;
  }

  get isOutdated(): boolean {
    return this.#known !== undefined && Date.now() > this.#known.readAt + STRUCTURE_MS;
  }

  /** Rejects with a `DatabaseRefusal`, of which the account takes note. */
  async open(signal: AbortSignal): Promise<DatabaseSession> {
    const { accounts, silentSince } = this.#needs;
    const { accountId, serverId } = this.#key;
    if (this.isPaused) throw new DatabaseRefusal('unavailable');
    try {
      const login = accounts.loginOf(accountId, this.#account);
      return await DatabaseSession.open(await this.#offer.reach(), login, this.name, signal);
    } catch (error) {
      signal.throwIfAborted();
      if (!(error instanceof DatabaseRefusal)) throw error;
      if (error.reason === 'unavailable') silentSince.set(this.#offer, Date.now());
      if (error.reason === 'permission') this.#note('no_access');
      else accounts.noteRefusal(accountId, serverId, error);
      throw error;
    }
  }

  /** Rejects with a `DatabaseRefusal`, as `open` does. */
  async readStructure(signal: AbortSignal): Promise<Structure> {
    const { structures, collecting, silentSince } = this.#needs;
    const mark = markOf(this.#key);
    collecting.add(mark);
    try {
      await using session = await this.open(signal);
      const structure = await readStructure(session).catch((error) => {
        signal.throwIfAborted();
        silentSince.set(mark, Date.now());
        this.#note('unavailable');
        throw error;
      });
      structures.keep(this.#key, structure);
      this.#note(structure.size > 0 ? 'ready' : 'no_access');
      return structure;
    } finally {
      collecting.delete(mark);
    }
  }

  #note(state: DatabaseState): void {
    const { accountId, serverId } = this.#key;
    this.#needs.accounts.noteDatabase(accountId, serverId, this.name, state);
  }
}

export function markOf({ accountId, serverId, database }: StructureKey): string {
  return JSON.stringify([accountId, serverId, database]);
}
