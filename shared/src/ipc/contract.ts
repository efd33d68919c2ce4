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

export type IpcMembers = Readonly<Record<string, IpcMethod | IpcEvent>>;

/** A namespace of the messages between pages and the main process. */
export interface IpcContract<Name extends string = string, Members extends IpcMembers = IpcMembers> {
  readonly name: Name;
  readonly members: Members;
  readonly methods: readonly string[];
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

export function defineIpcContract<const Name extends string, const Members extends IpcMembers>(
  name: Name,
  members: Members,
): IpcContract<Name, Members> {
  const keysOf = (kind: 'method' | 'event') =>
    Object.keys(members).filter((key) => members[key]?.kind === kind);
  return { name, members, methods: keysOf('method'), events: keysOf('event') };
}

export function ipcChannel(namespace: string, key: string): string {
  return `${namespace}:${key}`;
}

/** One-way batches of page log events; the only channel outside the contract list. */
export const DIAGNOSTICS_LOG_BATCH_CHANNEL = 'diagnostics:log-batch';
