import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts';
import { emitUnharmed } from '../environment/announce.ts';

type Commands = ProtocolMapping.Commands;

/** Returned while one document replaces another; the command can be repeated. */
const BETWEEN_DOCUMENTS = 'Not attached to an active page';
const PAUSE_BEFORE_REPEAT_MS = 10;

interface PendingCommand {
  method: string;
  params: unknown;
  session: DevToolsSession;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

interface IncomingMessage {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface SessionEvents extends ProtocolMapping.Events {
  /** Every event of the protocol. */
  event: [method: string, params: unknown];
}

/** A session of the DevTools protocol, with the browser or with one page. */
export class DevToolsSession extends EventEmitter<SessionEvents> {
  readonly #connection: DevToolsConnection;
  readonly id: string | undefined;
  /** The page has closed. */
  isOver = false;

  constructor(connection: DevToolsConnection, id?: string) {
    super();
    this.#connection = connection;
    this.id = id;
  }

  /** A session that Chromium has opened below this one, such as that of a frame in a process of its own. */
  below(id: string): DevToolsSession {
    return this.#connection.session(id);
  }

  send<Method extends keyof Commands>(
    method: Method,
    ...[params]: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']> {
    return this.#connection.send(this, method, params) as Promise<Commands[Method]['returnType']>;
  }
}

/** A connection of the DevTools protocol over two pipes. Messages are JSON, separated by zero bytes. */
export class DevToolsConnection {
  readonly browser = new DevToolsSession(this);
  readonly #output: Writable;
  readonly #sessions = new Map<string, DevToolsSession>();
  readonly #pending = new Map<number, PendingCommand>();
  /** In the order received. */
  readonly #received: IncomingMessage[] = [];
  #isReceiving = false;
  #lastId = 0;
  #closed = false;

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    // Write errors while the browser closes; the end of the input is handled instead.
    output.on('error', () => {});
    input.on('error', () => {});
    input.on('close', () => this.#close());
    let unfinished: Buffer[] = [];
    input.on('data', (chunk: Buffer) => {
      let start = 0;
      for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
        const message = Buffer.concat([...unfinished, chunk.subarray(start, end)]);
        unfinished = [];
        start = end + 1;
        this.#received.push(JSON.parse(message.toString()));
      }
      if (start < chunk.length) unfinished.push(chunk.subarray(start));
      void this.#receiveAll();
    });
  }

  session(id: string): DevToolsSession {
    const known = this.#sessions.get(id);
    if (known) return known;
    const session = new DevToolsSession(this, id);
    this.#sessions.set(id, session);
    return session;
  }

  forget(id: string): void {
    const session = this.#sessions.get(id);
    if (!session) return;
    this.#sessions.delete(id);
    session.isOver = true;
    this.#rejectPending((command) => command.session === session, 'The page has closed');
  }

  send(session: DevToolsSession, method: string, params: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => this.#send({ method, params, session, resolve, reject }));
  }

  #send(command: PendingCommand): void {
    const { method, params, session } = command;
    if (this.#closed || session.isOver) {
      command.reject(new Error(`${method}: The ${this.#closed ? 'browser' : 'page'} has closed`));
      return;
    }
    this.#lastId += 1;
    this.#pending.set(this.#lastId, command);
    this.#output.write(`${JSON.stringify({ id: this.#lastId, method, params, sessionId: session.id })}\0`);
  }

  /** Yields after each answer, so that the code awaiting it resumes before later events are handled. */
  async #receiveAll(): Promise<void> {
    if (this.#isReceiving) return;
    this.#isReceiving = true;
    for (let message = this.#received.shift(); message; message = this.#received.shift()) {
      this.#receive(message);
      if (message.id !== undefined) await nextTurn();
    }
    this.#isReceiving = false;
  }

  #receive(message: IncomingMessage): void {
    if (message.id === undefined) {
      const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser;
      if (!session || !message.method) return;
      // A crashed page answers nothing, so pending commands are rejected.
      if (message.method === 'Inspector.targetCrashed')
        this.#rejectPending(
          (command) => command.session === session && command.method !== 'Page.navigate',
          'The page has crashed',
        );
      emitUnharmed(session, message.method, message.params);
      session.emit('event', message.method, message.params);
      return;
    }
    const command = this.#pending.get(message.id);
    this.#pending.delete(message.id);
    if (!command) return;
    if (message.error?.message === BETWEEN_DOCUMENTS)
      setTimeout(() => this.#send(command), PAUSE_BEFORE_REPEAT_MS);
    else if (message.error) command.reject(new Error(`${command.method}: ${message.error.message}`));
    else command.resolve(message.result);
  }

  #close(): void {
    this.#closed = true;
    this.#rejectPending(() => true, 'The browser has closed');
  }

  #rejectPending(concerned: (command: PendingCommand) => boolean, reason: string): void {
    for (const [id, command] of this.#pending) {
      if (!concerned(command)) continue;
      this.#pending.delete(id);
      command.reject(new Error(`${command.method}: ${reason}`));
    }
  }
}
