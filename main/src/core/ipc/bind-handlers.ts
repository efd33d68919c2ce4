import type { IpcMainInvokeEvent } from 'electron';
import type { IpcContract } from '#shared/ipc/contract.ts';
import type { MethodsOf } from '#shared/ipc/types.ts';

/** Handlers of a namespace: they receive the message event, then the arguments of the page. */
export type IpcHandlers<Contract extends IpcContract> = {
  [Key in keyof MethodsOf<Contract>]: MethodsOf<Contract>[Key] extends (...args: infer Args) => infer Result
    ? (event: IpcMainInvokeEvent, ...args: Args) => Result | Promise<Result>
    : never;
};

export interface IpcHandlerSet {
  readonly contract: IpcContract;
  readonly handlers: object;
}

export function bindIpcHandlers<Contract extends IpcContract>(
  contract: Contract,
  handlers: IpcHandlers<Contract>,
): IpcHandlerSet {
  return { contract, handlers };
}
