import type { PageWorlds } from '../page-worlds.ts';

/** What a page writes to its console when it has kept back a message. */
export const MESSAGE_HELD = 'This message waits for the consent of the user.';

/** In characters, of each message. */
const MOST_READ = 10_000;

export interface SocketMessage {
  id: string;
  /** The receiver. */
  host: string;
  content: string;
}

/**
 * No request tells what goes through a web socket. So once the agent has acted, the page itself keeps back what it sends there,
 * as do its frames and workers, apart from signs of life and what it has sent before.
 */
const WATCH = `(() => {
  const { console: { debug }, navigator, WebSocket, RTCDataChannel, Document } = globalThis;
  const world = Math.random().toString(36).slice(2);
  const held = { isHolding: false, since: 0, known: new Set(), messages: new Map() };
  const sign = /^(ping|pong|heartbeat|alive|keepalive)$/i;
  const isSignOfLife = (text) => {
    const words = text.split(/[^\\p{L}]+/u).filter((word) => !/^(type|event|op|id|ts|time|null|phoenix|keep)?$/i.test(word));
    return /^\\d?$/.test(text) || (words.length > 0 && words.every((word) => sign.test(word)));
  };
  const textOf = (data) => {
    const isBinary = data instanceof ArrayBuffer || ArrayBuffer.isView(data);
    return isBinary ? new TextDecoder().decode(data) : String(data);
  };
  const withoutTime = (number) => Math.abs(number.padEnd(13, '0') - Date.now()) < 1e8 ? '' : number;
  const watch = (line, hostOf) => {
    const { send } = line;
    line.send = function (data) {
      const text = String(data).replace(/\\d{10,13}/g, withoutTime);
      const isKnown = typeof data === 'string' && (isSignOfLife(text) || held.known.has(text));
      const isByItself = !held.isHolding && !navigator.userActivation?.isActive;
      if (isByItself && !isKnown && held.known.size < 100 && !/\\s/.test(text)) held.known.add(text);
      if (!held.isHolding || isKnown) return send.call(this, data);
      const id = world + held.messages.size + Math.random();
      const content = textOf(data).slice(0, ${MOST_READ});
      const message = { host: hostOf(this), content, at: Date.now() };
      held.messages.set(id, { ...message, send: () => send.call(this, data) });
      debug.call(console, '${MESSAGE_HELD}');
    };
  };
  watch(WebSocket.prototype, ({ url }) => new URL(url).host);
  // It leads to other people who have the page open.
  if (RTCDataChannel) watch(RTCDataChannel.prototype, () => location.host);
  const execCommand = Document?.prototype.execCommand;
  // The page takes the agent's press for one of the user, who would lose what they have copied.
  if (Document) Document.prototype.execCommand = function (name, ...rest) {
    return !(/^(copy|cut)$/i.test(name) && Date.now() - held.since < 5000) && execCommand.call(this, name, ...rest);
  };
  return held;
})()`;
const HELD = `globalThis[Symbol.for('held messages')]`;

const LEARN = `${HELD} ??= ${WATCH}; 0`;
const HOLD = `Object.assign(${HELD} ??= ${WATCH}, { isHolding: true, since: Date.now() }); 0`;

const READ = `[...(${HELD}?.messages ?? [])].map(([id, { host, content }]) => ({ id, host, content }))`;

const ANSWER = (answers: object) => `for (const [id, maySend] of Object.entries(${JSON.stringify(answers)})) {
  const message = ${HELD}?.messages.get(id);
  ${HELD}?.messages.delete(id);
  if (maySend) message?.send();
}`;

const LET_GO = (since: number) => `{
  const held = ${HELD} ?? { messages: [] };
  held.isHolding = false;
  for (const [id, message] of held.messages)
    if (message.at >= ${since}) {
      held.messages.delete(id);
      message.send();
    }
}`;

/** The messages that a page keeps back. They can be read and answered only while a call is connected to the page. */
export class SocketMessages {
  /** By the id of the message. */
  readonly #answers = new Map<string, boolean>();
  /** The ids of those that were returned already. */
  readonly #known = new Set<string>();
  /** The page has kept back something since they were read last. */
  hasNew = false;

  /** Learns what the page sends there by itself. */
  async learn(worlds: PageWorlds): Promise<void> {
    await worlds.run(LEARN, true);
  }

  async hold(worlds: PageWorlds): Promise<void> {
    await worlds.run(HOLD, true);
  }

  /** From now on the page sends for the user, as it has since the given time. */
  async letGo(worlds: PageWorlds, since: number): Promise<void> {
    await worlds.run(LET_GO(since));
  }

  /** The page learns of it with the next `deliver`. */
  answer({ id }: SocketMessage, maySend: boolean): void {
    this.#answers.set(id, maySend);
  }

  async deliver(worlds: PageWorlds): Promise<void> {
    if (this.#answers.size === 0) return;
    const answers = Object.fromEntries(this.#answers);
    this.#answers.clear();
    await worlds.run(ANSWER(answers));
  }

  /** Those that are new. */
  async read(worlds: PageWorlds): Promise<SocketMessage[]> {
    this.hasNew = false;
    const held = (await worlds.run(READ)).flatMap((each) => (each ?? []) as SocketMessage[]);
    const fresh = held.filter(({ id }) => !this.#known.has(id));
    for (const { id } of fresh) this.#known.add(id);
    return fresh;
  }
}
