/** A namespace of the messages between pages and the main process. */
export interface IpcContract {
  readonly name: string;
  readonly methods: readonly string[];
  readonly events: readonly string[];
}

export interface IpcDescriptor {
  readonly kind: 'method' | 'event';
  readonly key: string;
}

/** The answer to every call of a page: failures arrive as values, only their message crosses. */
export type IpcResult<T> = { ok: true; data: T } | { ok: false; error: string };

export interface IpcHandlerSet {
  readonly contract: IpcContract;
  readonly handlers: object;
}

export function ipcMethod(key: string): IpcDescriptor {
  return { kind: 'method', key };
}

export function ipcEvent(key: string): IpcDescriptor {
  return { kind: 'event', key };
}

export function defineIpcContract(name: string, descriptors: readonly IpcDescriptor[]): IpcContract {
  const keysOf = (kind: IpcDescriptor['kind']) =>
    descriptors.filter((descriptor) => descriptor.kind === kind).map((descriptor) => descriptor.key);
  return { name, methods: keysOf('method'), events: keysOf('event') };
}

export function bindIpcHandlers(contract: IpcContract, handlers: object): IpcHandlerSet {
  return { contract, handlers };
}

export function ipcChannel(namespace: string, key: string): string {
  return `${namespace}:${key}`;
}

/** One-way batches of page log events; the only channel outside the contract list. */
export const DIAGNOSTICS_LOG_BATCH_CHANNEL = 'diagnostics:log-batch';
