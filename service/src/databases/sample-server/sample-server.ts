/*
 * Listens on a local port and answers PostgreSQL clients from embedded databases. The first call
 * of reach starts the listening, and its result tells a client where to connect; each socket then
 * goes to serveClient, which opens databases by name through this class. The open sockets decide
 * how long the databases live: when the last one closes, a timer starts that closes the databases
 * but leaves the server listening, so a later client gets new ones at the same port.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import type { OfferedServer } from '../../settings/database-settings.ts';
import type { Offer } from '../connected-database.ts';
import { type EmbeddedDatabase, makeDatabase } from './embedded-database.ts';
import { SIGN_IN_DATABASE, sampleData } from './sample-data.ts';
import { SAMPLE_LOGIN } from './sample-login.ts';
import { serveClient } from './serve-client.ts';

const IDLE_MS = 10 * 60_000;

const contents: ReadonlyMap<string, string> = new Map(Object.entries(sampleData));

/** A built-in database server with the data of an invented company. It starts when it is first used. */
export class SampleServer implements Offer, AsyncDisposable {
  readonly id = 'sample';
  readonly name = 'Torvan sample data';
  readonly #opened = new Map<string, EmbeddedDatabase>();
  readonly #clients = new Set<Socket>();
  /**
   * A promise, so that calls of reach during the start share one server and one port.
   */
  #listening: Promise<Server> | undefined;
  #ending: NodeJS.Timeout | undefined;

  async reach(): Promise<OfferedServer> {
    this.#listening ??= this.#listen();
    const { port } = (await this.#listening).address() as AddressInfo;
    const { id, name } = this;
    return {
      id,
      name,
      host: '127.0.0.1',
      port,
      database: SIGN_IN_DATABASE,
      tls: 'off',
      isStopped: false,
      timeoutMs: 30_000,
    };
  }

  async [Symbol.asyncDispose](): Promise<void> {
    // Closing the server only refuses new connections and leaves the existing ones open, so the
    // sockets are destroyed one by one. If the server was never reached, there is nothing to
    // close.
    (await this.#listening)?.close();
    for (const client of this.#clients) client.destroy();
    clearTimeout(this.#ending);
    await this.#closeDatabases();
  }

  async #listen(): Promise<Server> {
    // Port 0 lets the system choose a free one, which reach then reads from the address.
    const server = createServer((socket) => void this.#serve(socket)).listen(0, '127.0.0.1');
    // Neither the server nor the idle timer keeps the process running.
    server.unref();
    // Before this event the server has no address, and reach would find no port.
    await once(server, 'listening');
    return server;
  }

  async #serve(socket: Socket): Promise<void> {
    this.#clients.add(socket);
    // A client that comes within the ten minutes keeps the databases, with whatever was changed in
    // them.
    clearTimeout(this.#ending);
    socket.on('close', () => {
      this.#clients.delete(socket);
      if (this.#clients.size > 0) return;
      // The databases take hundreds of megabytes, and are created again when needed.
      this.#ending = setTimeout(() => this.#closeDatabases(), IDLE_MS).unref();
    });
    // Clients may go at any time.
    socket.on('error', () => {});
    await serveClient(socket, SAMPLE_LOGIN, (name) => this.#open(name)).catch(() => socket.destroy());
    // All databases are needed after the sign-in.
    if (this.#opened.size > 0) for (const name of contents.keys()) this.#open(name);
  }

  /** Made when somebody first connects to it; undefined if there is none of the name. */
  #open(name: string): EmbeddedDatabase | undefined {
    const content = contents.get(name);
    const opened = this.#opened.get(name);
    // Gives undefined for an unknown name, otherwise the database that is already there.
    if (content === undefined || opened) return opened;
    const { username } = SAMPLE_LOGIN;
    const database = makeDatabase({ content, username, databases: [...contents.keys()] });
    this.#opened.set(name, database);
    // A database that ends makes room for a new one. By then the name may already belong to a
    // successor, since closing empties the map first; the comparison keeps that one.
    database.ended.addEventListener('abort', () => {
      if (this.#opened.get(name) === database) this.#opened.delete(name);
    });
    return database;
  }

  async #closeDatabases(): Promise<void> {
    // The map is emptied before the waiting starts, so a client that connects meanwhile gets a new
    // database and not one that is closing.
    const opened = [...this.#opened.values()];
    this.#opened.clear();
    await Promise.all(opened.map((database) => database.close()));
  }
}
