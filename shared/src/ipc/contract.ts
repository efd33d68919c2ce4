type AnyFunction = (...args: never[]) => unknown;

/** A call from a page to the main process; its signature lives in the type alone. */
export interface IpcMethod<Signature extends AnyFunction = AnyFunction> {
  readonly kind: 'method';
  readonly signature?: Signature;
}

/** News from the main process to one page. */
export interface IpcEvent<Args extends unknown[] = unknown[]> {
  readonly kind: 'event';
  /** Each message adds to those before it, so that a page that still loads may miss none. */
  readonly addsUp: boolean;
  readonly args?: Args;
}

/** Output that may be long: each piece is sent once the page has taken the one before it. */
export interface IpcStream<Args extends unknown[] = unknown[]> {
  readonly kind: 'stream';
  readonly addsUp: true;
  readonly args?: Args;
}

export type IpcMembers = Readonly<Record<string, IpcMethod | IpcEvent | IpcStream>>;

/** A namespace of the messages between pages and the main process. */
export interface IpcContract<Name extends string = string, Members extends IpcMembers = IpcMembers> {
  readonly name: Name;
  readonly members: Members;
  readonly methods: readonly string[];
  /** Streams included. */
  readonly events: readonly string[];
}

/** Failures arrive as values: a text for people, and the code by which a page can tell what to do. */
export interface IpcFailure {
  ok: false;
  error: string;
  code?: string;
}

/** The answer to every call of a page. */
export type IpcResult<T> = { ok: true; data: T } | IpcFailure;

export function ipcMethod<Signature extends AnyFunction>(): IpcMethod<Signature> {
  return { kind: 'method' };
}

/** A page that still loads gets the latest message of each event, or all of one that adds up. */
export function ipcEvent<Args extends unknown[]>({ addsUp = false } = {}): IpcEvent<Args> {
  return { kind: 'event', addsUp };
}

/**
 * A sender answers a promise that is fulfilled once the listeners of the page are done, or the page has gone.
 * `PageStream` sends whole outputs so.
 */
export function ipcStream<Args extends unknown[]>(): IpcStream<Args> {
  return { kind: 'stream', addsUp: true };
}

export function defineIpcContract<const Name extends string, const Members extends IpcMembers>(
  name: Name,
  members: Members,
): IpcContract<Name, Members> {
  const keys = Object.keys(members);
  const isMethod = (key: string) => members[key]?.kind === 'method';
  return {
    name,
    members,
    methods: keys.filter(isMethod),
    events: keys.filter((key) => !isMethod(key)),
  };
}

export function ipcChannel(namespace: string, key: string): string {
  return `${namespace}:${key}`;
}

/** How a page says that it has taken a piece of a stream. */
export const STREAM_TAKEN_CHANNEL = 'stream:taken';

/** One-way batches of page log events; outside the contract list. */
export const DIAGNOSTICS_LOG_BATCH_CHANNEL = 'diagnostics:log-batch';
