import type { Database } from '../../storage/database.ts';
import type { Structure, Table } from './structure.ts';

interface Stored {
  format: number;
  tables: Table[];
}

/** To be raised when the stored format changes, so that structures are read again. */
const FORMAT = 3;

/** A database as one account sees it. */
export interface StructureKey {
  accountId: number;
  serverId: string;
  database: string;
}

export interface KnownStructure {
  structure: Structure;
  /** In milliseconds since 1970. */
  readAt: number;
}

/** Stores the structure of databases, so that a question connects only to those that it is about. */
export class StructureStore {
  readonly #database: Database;
  readonly #known = new Map<string, KnownStructure>();

  constructor(database: Database) {
    this.#database = database;
  }

  get(key: StructureKey): KnownStructure | undefined {
    const { accountId, serverId, database } = key;
    const row = this.#database.sql.get<{ read_at: number }>`
      select read_at from database_structures
      where account_id = ${accountId} and server_id = ${serverId} and name = ${database}`;
    if (!row) {
      this.#known.delete(nameOf(key));
      return undefined;
    }
    const known = this.#known.get(nameOf(key));
    if (known?.readAt === row.read_at) return known;
    const stored = this.#database.sql.get<{ tables: string }>`
      select tables from database_structures
      where account_id = ${accountId} and server_id = ${serverId} and name = ${database}`;
    const { format, tables }: Stored = JSON.parse(stored?.tables ?? '{}');
    if (format !== FORMAT) return undefined;
    return this.#remember(key, new Map(tables.map((table) => [table.id, table])), row.read_at);
  }

  /** Does nothing if the account has been disconnected from the server meanwhile. */
  keep(key: StructureKey, structure: Structure): void {
    const { accountId, serverId, database } = key;
    const readAt = Date.now();
    const tables = JSON.stringify({ format: FORMAT, tables: [...structure.values()] } satisfies Stored);
    this.#database.sql.run`
      insert or replace into database_structures (account_id, server_id, name, tables, read_at)
      select account_id, server_id, ${database}, ${tables}, ${readAt} from database_accounts
      where account_id = ${accountId} and server_id = ${serverId}`;
    this.#remember(key, structure, readAt);
  }

  #remember(key: StructureKey, structure: Structure, readAt: number): KnownStructure {
    const known = { structure, readAt };
    this.#known.set(nameOf(key), known);
    return known;
  }
}

function nameOf({ accountId, serverId, database }: StructureKey): string {
  return JSON.stringify([accountId, serverId, database]);
}
