import type { Socket } from 'node:net';
import type { Login } from '../database-session.ts';
import type { EmbeddedDatabase } from './embedded-database.ts';

const SSL_REQUEST = 80877103;
const ENCRYPTION_REQUEST = 80877104;
const CANCEL_REQUEST = 80877102;
const MAX_LENGTH = 1024 * 1024;

/**
 * Signs a client in by PostgreSQL's protocol, then forwards its messages to the embedded database. The database
 * has only one session, which each transaction uses alone.
 */
export async function serveClient(
  socket: Socket,
  login: Login,
  open: (name: string) => EmbeddedDatabase | undefined,
): Promise<void> {
  const reader = new MessageReader(socket);
  const greeting = await readGreeting(reader, socket);
  if (!greeting) return void socket.end();
  socket.write(message('R', int32(3)));
  const password = await reader.message();
  const isKnown =
    greeting.get('user') === login.username &&
    password?.type === 'p' &&
    text(password.body) === login.password;
  if (!isKnown) return void socket.end(fatal('28P01', 'password authentication failed'));
  const database = open(greeting.get('database') ?? '');
  if (!database) return void socket.end(fatal('3D000', 'database does not exist'));
  const settings = Object.entries({ server_version: '17.0', client_encoding: 'UTF8', DateStyle: 'ISO, MDY' });
  socket.write(
    Buffer.concat([
      message('R', int32(0)),
      ...settings.map(([name, value]) => message('S', Buffer.from(`${name}\0${value}\0`))),
      message('Z', Buffer.from('I')),
    ]),
  );
  // The database may still be starting. Clients wait longer for an answer than for a connection.
  await answerQueries(reader, socket, database);
}

/** The start-up parameters; undefined for a connection that only cancels a query. */
async function readGreeting(reader: MessageReader, socket: Socket): Promise<Map<string, string> | undefined> {
  for (;;) {
    const greeting = await reader.greeting();
    const code = greeting?.readInt32BE(0);
    if (!greeting || code === CANCEL_REQUEST) return undefined;
    if (code !== SSL_REQUEST && code !== ENCRYPTION_REQUEST) {
      const words = greeting.subarray(4).toString('utf8').split('\0');
      return new Map(words.flatMap((word, i) => (i % 2 === 0 ? [[word, words[i + 1] ?? '']] : [])));
    }
    socket.write('N');
  }
}

async function answerQueries(
  reader: MessageReader,
  socket: Socket,
  database: EmbeddedDatabase,
): Promise<void> {
  let release: (() => void) | undefined;
  let batch: Buffer[] = [];
  try {
    for (;;) {
      const next = await reader.message();
      if (!next || next.type === 'X') break;
      batch.push(next.whole);
      // The others get their answer together with the one that ends them.
      if (next.type !== 'S' && next.type !== 'Q' && next.type !== 'H') continue;
      release ??= await database.take();
      const answer = await database.answer(Buffer.concat(batch));
      batch = [];
      socket.write(answer);
      // It ends with whether a transaction goes on.
      if (next.type !== 'H' && answer.at(-1) === 'I'.charCodeAt(0)) {
        release();
        release = undefined;
      }
    }
  } finally {
    if (release) await database.rollBack().finally(release);
    socket.end();
  }
}

interface Message {
  type: string;
  body: Buffer;
  whole: Buffer;
}

class MessageReader {
  readonly #chunks: AsyncIterator<Buffer>;
  #rest = Buffer.alloc(0);

  constructor(socket: Socket) {
    this.#chunks = socket[Symbol.asyncIterator]();
  }

  /** The first message has no type. */
  async greeting(): Promise<Buffer | undefined> {
    const length = await this.#take(4);
    return length && this.#take(length.readInt32BE(0) - 4);
  }

  /** Undefined when the client has gone. */
  async message(): Promise<Message | undefined> {
    const head = await this.#take(5);
    const body = head && (await this.#take(head.readInt32BE(1) - 4));
    return body && { type: String.fromCharCode(head[0] ?? 0), body, whole: Buffer.concat([head, body]) };
  }

  async #take(length: number): Promise<Buffer | undefined> {
    // Invalid messages end the connection.
    if (length < 0 || length > MAX_LENGTH) return undefined;
    while (this.#rest.length < length) {
      const { value, done } = await this.#chunks.next();
      if (done) return undefined;
      this.#rest = Buffer.concat([this.#rest, value]);
    }
    const taken = this.#rest.subarray(0, length);
    this.#rest = this.#rest.subarray(length);
    return taken;
  }
}

function message(type: string, body: Buffer): Buffer {
  return Buffer.concat([Buffer.from(type), int32(body.length + 4), body]);
}

function fatal(code: string, reason: string): Buffer {
  return message('E', Buffer.from(`SFATAL\0VFATAL\0C${code}\0M${reason}\0\0`));
}

function int32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeInt32BE(value);
  return bytes;
}

/** Strings end with a zero. */
function text(body: Buffer): string {
  return body.subarray(0, -1).toString('utf8');
}
