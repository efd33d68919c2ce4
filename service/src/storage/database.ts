import { join } from 'node:path';
import { DatabaseSync, type SQLInputValue, type SQLOutputValue, type SQLTagStore } from 'node:sqlite';
import { schema } from './schema.ts';

type Query = [text: TemplateStringsArray, ...values: SQLInputValue[]];
type AnyRow = Record<string, SQLOutputValue>;

/** Queries whose callers say of what type their rows are. */
interface Sql extends Pick<SQLTagStore, 'run'> {
  get<Row = AnyRow>(...query: Query): Row | undefined;
  all<Row = AnyRow>(...query: Query): Row[];
}

export interface Database {
  readonly sql: Sql;
  /** Runs the work as a whole or not at all. */
  transaction<Result>(work: () => Result): Result;
  close(): void;
}

export function openDatabase(folder: string): Database {
  const connection = new DatabaseSync(join(folder, 'service.db'), { timeout: 5000 });
  // The exclusive lock keeps a second service off the same folder. Without waiting for the disk at each change, all that
  // was stored still outlives the process, and a power cut takes the latest at most.
  connection.exec('pragma locking_mode = exclusive; pragma journal_mode = wal; pragma synchronous = normal;');
  connection.exec(schema);
  return {
    sql: connection.createTagStore() as Sql,
    transaction: (work) => inTransaction(connection, work),
    close: () => connection.close(),
  };
}

/** Runs the work as a whole or not at all. */
export function inTransaction<Result>(connection: DatabaseSync, work: () => Result): Result {
  connection.exec('begin');
  try {
    const result = work();
    connection.exec('commit');
    return result;
  } catch (error) {
    // A full disk may have ended it already.
    if (connection.isTransaction) connection.exec('rollback');
    throw error;
  }
}
