import type { IpcMainInvokeEvent } from 'electron';
import type { IpcHandlerSet } from '#shared/ipc/contract.ts';
import type { IpcNamespace } from '#shared/ipc/registry.ts';
import type { IpcHandlers, IpcMethodMap } from '#shared/ipc/types.ts';

/** What the owner of a namespace implements. */
export type MainIpcHandlers<Namespace extends keyof IpcMethodMap> = IpcHandlers<
  IpcMethodMap[Namespace],
  IpcMainInvokeEvent
>;

/** One handler set a namespace; a namespace whose owner does not exist yet is left out. */
export type IpcHandlerRegistry = Partial<Record<IpcNamespace, IpcHandlerSet>>;
