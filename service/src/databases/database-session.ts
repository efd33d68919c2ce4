import { Socket } from 'node:net';
import type { Client, QueryResultRow } from 'pg';
import type { OfferedServer } from '../settings/database-settings.ts';

export interface Login {
  username: string;
  password: string;
}

/** Why a server gave no answer: it knows no such account, the account may not, or there was no answer at all. */
export type Refusal = 'login' | 'permission' | 'unavailable';

export class DatabaseRefusal extends Error {
  readonly reason: Refusal;

  constructor(reason: Refusal, options?: ErrorOptions) {
    super(`The database refused: ${reason}`, options);
    this.reason = reason;
  }
}

/** How much longer than the server itself a client waits for it to give up. */
const GRACE_MS = 1000;
/** What can be done without gets so much of the time. */
const ATTEMPT = 0.3;
/** A server that takes no connection in this time is not there. */
const CONNECT_MS = 5000;

/**
 * A connection that only reads: all its queries run in one transaction, which sees the database as it was at the
 * beginning and can't write. Whatever hangs is cut off.
 */
export class DatabaseSession implements AsyncDisposable {
  readonly #client: Client;
  readonly #socket: Socket;
  readonly #timeoutMs: number;

  private constructor(client: Client, socket: Socket, timeoutMs: number) {
    this.#client = client;
    this.#socket = socket;
    this.#timeoutMs = timeoutMs;
  }

  /** Rejects with a `DatabaseRefusal`. */
  static async open(
    server: OfferedServer,
    login: Login,
    database: string,
    signal?: AbortSignal,
  ): Promise<DatabaseSession> {
    // What stands behind a zero would be read as further parameters of the connection.
    if ([login.username, login.password, database].some((text) => text.includes('\0')))
      throw new DatabaseRefusal('login');
    const { host, port, timeoutMs } = server;
    // Reading it takes time at the start of the service, and most people have no databases.
    const { Client } = await import('pg');
    const socket = new Socket();
    const client = new Client({
      host,
      port,
      database,
      user: login.username,
      // An empty one would be replaced by one of the environment.
      password: () => login.password,
      ssl: tlsOf(server),
      stream: () => socket,
      application_name: 'Torvan',
    });
    // A connection that breaks while nothing is asked is noticed by the next query.
    client.on('error', () => {});
    const session = new DatabaseSession(client, socket, timeoutMs);
    const stop = () => socket.destroy();
    signal?.addEventListener('abort', stop);
    socket.once('close', () => signal?.removeEventListener('abort', stop));
    try {
      signal?.throwIfAborted();
      await session.#inTime(client.connect(), Math.min(timeoutMs, CONNECT_MS));
      await session.#inTime(client.query('begin transaction isolation level repeatable read, read only'));
      await session.query(
        `select set_config('datestyle', 'ISO, YMD', true), set_config('lock_timeout', $1, true),
          set_config('idle_in_transaction_session_timeout', $2, true)`,
        [`${timeoutMs}`, `${6 * timeoutMs}`],
      );
      await session.#limitTo(timeoutMs);
      return session;
    } catch (error) {
      socket.destroy();
      throw asRefusal(error);
    }
  }

  /** One statement. Rejects with a `DatabaseRefusal`. */
  async query<Row extends QueryResultRow>(text: string, values: readonly unknown[] = []): Promise<Row[]> {
    // So the server takes no second statement behind the first, with or without values.
    const query = { text, values: [...values], queryMode: 'extended' };
    try {
      const { rows } = await this.#inTime(this.#client.query<Row>(query));
      return rows;
    } catch (error) {
      throw asRefusal(error);
    }
  }

  /**
   * The same for what can be done without: it gets less time, and where it fails the session goes on. Undefined then;
   * rejects only when the connection is lost.
   */
  async tryQuery<Row extends QueryResultRow>(
    text: string,
    values: readonly unknown[],
  ): Promise<Row[] | undefined> {
    await this.query('savepoint attempt');
    await this.#limitTo(Math.ceil(this.#timeoutMs * ATTEMPT));
    const rows = await this.query<Row>(text, values).catch(() => undefined);
    // Undoes the shorter limit, too.
    await this.query('rollback to savepoint attempt');
    return rows;
  }

  #limitTo(ms: number): Promise<unknown> {
    return this.query("select set_config('statement_timeout', $1, true)", [`${ms}`]);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#inTime(this.#client.end()).catch(() => {});
    this.#socket.destroy();
  }

  async #inTime<Result>(work: Promise<Result>, timeoutMs = this.#timeoutMs + GRACE_MS): Promise<Result> {
    const late = Promise.withResolvers<never>();
    const timer = setTimeout(() => {
      this.#socket.destroy();
      late.reject(new Error('No answer in time'));
    }, timeoutMs);
    try {
      return await Promise.race([work, late.promise]);
    } finally {
      clearTimeout(timer);
    }
  }
}

function tlsOf({ tls, host }: OfferedServer): false | { rejectUnauthorized: boolean } {
  const isLocal = host === 'localhost' || host === '::1' || host.startsWith('127.') || host.startsWith('/');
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
  // What the client itself finds wrong with a password, such as that there is none.
  const reason = message.startsWith('SASL') ? 'login' : reasons[code];
  return new DatabaseRefusal(reason ?? 'unavailable', { cause: error });
}
