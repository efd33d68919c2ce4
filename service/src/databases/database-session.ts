import { once } from 'node:events';
import { isIPv4 } from 'node:net';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { OfferedServer } from '../settings/database-settings.ts';

export interface Login {
  username: string;
  password: string;
}

/** Why a query failed: the sign-in was refused, the account lacks a permission, or the server didn't respond. */
export type Refusal = 'login' | 'permission' | 'unavailable';

export class DatabaseRefusal extends Error {
  readonly reason: Refusal;

  constructor(reason: Refusal, options?: ErrorOptions) {
    super(`The database refused: ${reason}`, options);
    this.reason = reason;
  }
}

/** What a thread needs to connect to a database. */
export interface Connection {
  login: Login;
  database: string;
  host: string;
  port: number;
  ssl: false | { rejectUnauthorized: boolean };
}

/** A query with its parameters. */
export interface Statement {
  sql: string;
  values: readonly unknown[];
}

/** Rows by the names of their columns. */
export type Row = Record<string, string | null>;

/** The messages to the thread after it has started. */
export type Request = 'connect' | Statement | 'end';

/** The thread's answer to each message. */
export type Answer = { rows: Row[] } | { failure: { code?: string; message: string } };

/** How much longer than the server itself a client waits for it to give up. */
const GRACE_MS = 1000;
/** The share of the time limit that optional queries get. */
const ATTEMPT = 0.3;
const WATCHED_EVERY_MS = 500;
/** The time limit for connecting. */
const CONNECT_MS = 5000;

/**
 * A connection that only reads: all its queries run in one transaction, which sees the database as it was at the
 * beginning and can't write. All queries have a time limit. The client runs in a worker thread, since it
 * crashes or hangs if the server sends invalid messages.
 */
export class DatabaseSession implements AsyncDisposable {
  readonly #thread: Worker;
  readonly #ended = new AbortController();
  readonly #timeoutMs: number;

  private constructor(connection: Connection, timeoutMs: number) {
    this.#thread = new Worker(join(import.meta.dirname, 'connection-thread.ts'), { workerData: connection });
    // The error is reported by the pending query.
    this.#thread.on('error', () => {});
    this.#thread.once('exit', () => this.#ended.abort());
    this.#timeoutMs = timeoutMs;
  }

  /** Rejects with a `DatabaseRefusal`. */
  static async open(
    server: OfferedServer,
    login: Login,
    database: string,
    signal?: AbortSignal,
  ): Promise<DatabaseSession> {
    // A zero character would end the value, and the rest would be read as further connection parameters.
    if ([login.username, login.password, database].some((text) => text.includes('\0')))
      throw new DatabaseRefusal('login');
    signal?.throwIfAborted();
    const { host, port, timeoutMs } = server;
    const session = new DatabaseSession({ login, database, host, port, ssl: tlsOf(server) }, timeoutMs);
    const stop = () => session.#thread.terminate();
    signal?.addEventListener('abort', stop);
    session.#thread.once('exit', () => signal?.removeEventListener('abort', stop));
    try {
      // The time limit begins only now, since starting the thread may take long on a busy machine.
      await session.#next();
      await session.#ask('connect', Math.min(timeoutMs + GRACE_MS, CONNECT_MS));
      await session.query('begin transaction isolation level repeatable read, read only');
      await session.query(
        `select set_config('datestyle', 'ISO, YMD', true), set_config('lock_timeout', $1, true),
          set_config('idle_in_transaction_session_timeout', $2, true)`,
        [`${timeoutMs}`, `${6 * timeoutMs}`],
      );
      await session.#limitTo(timeoutMs);
      await session.#endWithClient();
      return session;
    } catch (error) {
      void stop();
      throw error;
    }
  }

  /** One statement. Rejects with a `DatabaseRefusal`. */
  async query<Columns extends Row>(sql: string, values: readonly unknown[] = []): Promise<Columns[]> {
    return (await this.#ask({ sql, values }, this.#timeoutMs + GRACE_MS)) as Columns[];
  }

  /**
   * The same for what can be done without: it gets less time, and where it fails the session goes on. Undefined then;
   * rejects only when the connection is lost.
   */
  async tryQuery<Columns extends Row>(
    sql: string,
    values: readonly unknown[],
  ): Promise<Columns[] | undefined> {
    await this.query('savepoint attempt');
    await this.#limitTo(Math.ceil(this.#timeoutMs * ATTEMPT));
    const rows = await this.query<Columns>(sql, values).catch(() => undefined);
    // This also restores the longer time limit.
    await this.query('rollback to savepoint attempt');
    return rows;
  }

  /** Lets the server end queries soon after the client has disconnected. Older servers and those on Windows ignore it. */
  async #endWithClient(): Promise<void> {
    await this.query('savepoint watched');
    const sql = `
      select set_config(name, '${WATCHED_EVERY_MS}', true) from pg_settings
      where name = 'client_connection_check_interval'`;
    await this.query(sql).catch(() => this.query('rollback to savepoint watched'));
  }

  #limitTo(ms: number): Promise<unknown> {
    return this.query("select set_config('statement_timeout', $1, true)", [`${ms}`]);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    if (this.#ended.signal.aborted) return;
    const late = setTimeout(() => this.#thread.terminate(), this.#timeoutMs);
    this.#thread.postMessage('end' satisfies Request);
    // Not the thread's error event, which would discard earlier answers if the server sends invalid data at the end.
    await once(this.#ended.signal, 'abort');
    clearTimeout(late);
  }

  async #ask(request: Request, timeoutMs: number): Promise<Row[]> {
    const late = setTimeout(() => this.#thread.terminate(), timeoutMs);
    const answer = this.#next();
    this.#thread.postMessage(request);
    return answer.finally(() => clearTimeout(late));
  }

  async #next(): Promise<Row[]> {
    try {
      const [answer]: Answer[] = await once(this.#thread, 'message', { signal: this.#ended.signal });
      if (answer && 'rows' in answer) return answer.rows;
      throw Object.assign(new Error(), answer?.failure);
    } catch (error) {
      throw asRefusal(error);
    }
  }
}

function tlsOf({ tls, host }: OfferedServer): Connection['ssl'] {
  // Only a complete address counts, since a name such as "127.example.com" is another machine.
  const isLocal =
    host === 'localhost' ||
    host === '::1' ||
    (isIPv4(host) && host.startsWith('127.')) ||
    host.startsWith('/');
  const kind = tls ?? (isLocal ? 'off' : 'verified');
  return kind !== 'off' && { rejectUnauthorized: kind === 'verified' };
}

const reasons: Record<string, Refusal> = {
  // Wrong password; unknown or locked account.
  '28P01': 'login',
  '28000': 'login',
  // No right to it; no such database.
  '42501': 'permission',
  '3D000': 'permission',
};

function asRefusal(error: unknown): DatabaseRefusal {
  if (error instanceof DatabaseRefusal) return error;
  const { code = '', message = '' } = error as { code?: string; message?: string };
  // Errors of the client about the password, such as a missing one.
  const reason = message.startsWith('SASL') ? 'login' : reasons[code];
  return new DatabaseRefusal(reason ?? 'unavailable', { cause: error });
}
