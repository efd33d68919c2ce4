import type { IpcContract, IpcEvent, IpcMethod, IpcResult, IpcStream } from './contract.ts';
import type { ipcContractRegistry } from './registry.ts';

type Registry = typeof ipcContractRegistry;
export type IpcNamespace = keyof Registry;

/** Method signatures of a namespace. */
export type MethodsOf<Contract extends IpcContract> = {
  [Key in keyof Contract['members'] as Contract['members'][Key] extends IpcMethod
    ? Key
    : never]: Contract['members'][Key] extends IpcMethod<infer Signature> ? Signature : never;
};

/** Event arguments of a namespace. */
type EventsOf<Contract extends IpcContract> = {
  [Key in keyof Contract['members'] as Contract['members'][Key] extends IpcEvent | IpcStream
    ? Key
    : never]: Contract['members'][Key] extends IpcEvent<infer Args> | IpcStream<infer Args> ? Args : never;
};

type StreamsOf<Contract extends IpcContract> = {
  [Key in keyof Contract['members']]: Contract['members'][Key] extends IpcStream ? Key : never;
}[keyof Contract['members']];

export type IpcEvents<Namespace extends IpcNamespace> = EventsOf<Registry[Namespace]>;

type BridgeMethods<Methods> = {
  [Key in keyof Methods]: Methods[Key] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<IpcResult<Awaited<Result>>>
    : never;
};

type BridgeListeners<Events> = [keyof Events] extends [never]
  ? unknown
  : {
      /**
       * Returns a function that removes this subscription. For streams, the next message waits for the
       * promise that the listener returns.
       */
      setListener<Key extends keyof Events & string>(
        event: Key,
        callback: (...args: Events[Key] extends unknown[] ? Events[Key] : never) => unknown,
      ): () => void;
    };

/** The API of the main process that pages see as `window.torvan`. */
export type PageBridge = {
  [Namespace in IpcNamespace]: BridgeMethods<MethodsOf<Registry[Namespace]>> &
    BridgeListeners<IpcEvents<Namespace>>;
};

/** Sends events to one window. Does nothing if the window is gone. */
export type IpcSenders = {
  [Namespace in IpcNamespace]: {
    [Key in keyof IpcEvents<Namespace>]: (
      ...args: IpcEvents<Namespace>[Key] extends unknown[] ? IpcEvents<Namespace>[Key] : never
    ) => Key extends StreamsOf<Registry[Namespace]> ? Promise<void> : void;
  };
};
