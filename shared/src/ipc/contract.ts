type AnyFunction = (...args: never[]) => unknown;

/** A call from a page to the main process. Its signature exists only in the type. */
export interface IpcMethod<Signature extends AnyFunction = AnyFunction> {
  readonly kind: 'method';
  readonly signature?: Signature;
}

/** A message from the main process to a page. */
export interface IpcEvent<Args extends unknown[] = unknown[]> {
  readonly kind: 'event';
  /** Every message counts. Otherwise a page that is still loading only gets the latest one. */
  readonly addsUp: boolean;
  readonly args?: Args;
}

/** Output of any length. The next message is sent after the page has processed the previous one. */
export interface IpcStream<Args extends unknown[] = unknown[]> {
  readonly kind: 'stream';
  readonly addsUp: true;
  readonly args?: Args;
}

export type IpcMembers = Readonly<Record<string, IpcMethod | IpcEvent | IpcStream>>;

/** A namespace of messages between pages and the main process. */
export interface IpcContract<Name extends string = string, Members extends IpcMembers = IpcMembers> {
  readonly name: Name;
  readonly members: Members;
  readonly methods: readonly string[];
  /** Includes streams. */
  readonly events: readonly string[];
}

/** Errors are returned, not thrown: a translated message, and a code that pages can check. */
export interface IpcFailure {
  ok: false;
  error: string;
  code?: string;
}

/** The result of every call from a page. */
export type IpcResult<T> = { ok: true; data: T } | IpcFailure;

export function ipcMethod<Signature extends AnyFunction>(): IpcMethod<Signature> {
  return { kind: 'method' };
}

/**
 * With `addsUp` a page that is still loading gets all earlier messages later, otherwise only the latest one.
 */
export function ipcEvent<Args extends unknown[]>({ addsUp = false } = {}): IpcEvent<Args> {
  return { kind: 'event', addsUp };
}

/**
 * Its sender returns a promise that resolves once the listeners of the page have finished, or the page is
 * gone. Use `PageStream` for whole outputs.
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

/** Channel on which pages acknowledge messages of a stream. */
export const STREAM_TAKEN_CHANNEL = 'stream:taken';

/** Channel for log events of pages; not part of the contract. */
export const DIAGNOSTICS_LOG_BATCH_CHANNEL = 'diagnostics:log-batch';
