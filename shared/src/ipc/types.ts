import type { IpcContract, IpcEvent, IpcMethod, IpcResult, IpcStream } from './contract.ts';
import type { ipcContractRegistry } from './registry.ts';

type Registry = typeof ipcContractRegistry;
export type IpcNamespace = keyof Registry;

/** The signatures of a namespace's methods. */
export type MethodsOf<Contract extends IpcContract> = {
  [Key in keyof Contract['members'] as Contract['members'][Key] extends IpcMethod
    ? Key
    : never]: Contract['members'][Key] extends IpcMethod<infer Signature> ? Signature : never;
};

/** The arguments of a namespace's events. */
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
       * Returns a function that removes exactly this subscription. A stream waits for the promise that its
       * listener answers.
       */
      setListener<Key extends keyof Events & string>(
        event: Key,
        callback: (...args: Events[Key] extends unknown[] ? Events[Key] : never) => unknown,
      ): () => void;
    };

/** The object that the preload script publishes into every page as `torvan`. */
export type PageBridge = {
  [Namespace in IpcNamespace]: BridgeMethods<MethodsOf<Registry[Namespace]>> &
    BridgeListeners<IpcEvents<Namespace>>;
};

/** Sends the contract's events to one window; never fails when the window has gone. */
export type IpcSenders = {
  [Namespace in IpcNamespace]: {
    [Key in keyof IpcEvents<Namespace>]: (
      ...args: IpcEvents<Namespace>[Key] extends unknown[] ? IpcEvents<Namespace>[Key] : never
    ) => Key extends StreamsOf<Registry[Namespace]> ? Promise<void> : void;
  };
};
