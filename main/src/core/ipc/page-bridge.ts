import type { IpcRenderer } from 'electron';
import { type IpcContract, type IpcEvent, ipcChannel } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { PageBridge } from '#shared/ipc/types.ts';

type PageMessages = Pick<IpcRenderer, 'invoke' | 'on' | 'removeListener'>;
type Callback = (...args: unknown[]) => void;

/** A page's whole way to the main process: the methods and events of the contract, nothing else. */
export function createPageBridge(messages: PageMessages): PageBridge {
  const contracts: readonly IpcContract[] = Object.values(ipcContractRegistry);
  const namespaces = contracts.map((contract) => [
    contract.name,
    {
      ...Object.fromEntries(
        contract.methods.map((method) => [method, invokerOf(messages, ipcChannel(contract.name, method))]),
      ),
      ...(contract.events.length > 0 && { setListener: listenerSetterOf(messages, contract) }),
    },
  ]);
  return Object.fromEntries(namespaces);
}

function invokerOf(messages: PageMessages, channel: string) {
  return (...args: unknown[]) => messages.invoke(channel, ...args);
}

function listenerSetterOf(messages: PageMessages, contract: IpcContract) {
  const early = new EarlyMessages(messages, contract);
  return (event: string, callback: Callback) => {
    const channel = ipcChannel(contract.name, event);
    // The platform's event object would hand the page the message bridge itself.
    const listener = (_event: unknown, ...args: unknown[]) => callback(...args);
    messages.on(channel, listener);
    early.handOver(channel, callback);
    return () => {
      messages.removeListener(channel, listener);
    };
  };
}

interface EarlyChannel {
  listener(event: unknown, ...args: unknown[]): void;
  waiting: unknown[][];
}

/**
 * A page listens once its screens stand. Until then the messages of each channel wait for it: all of those
 * that add up, the latest of the others.
 */
class EarlyMessages {
  readonly #messages: PageMessages;
  readonly #channels = new Map<string, EarlyChannel>();

  constructor(messages: PageMessages, { name, members, events }: IpcContract) {
    this.#messages = messages;
    for (const event of events) {
      const { addsUp } = members[event] as IpcEvent;
      const early: EarlyChannel = {
        waiting: [],
        listener: (_event, ...args) => {
          early.waiting = addsUp ? [...early.waiting, args] : [args];
        },
      };
      this.#channels.set(ipcChannel(name, event), early);
      messages.on(ipcChannel(name, event), early.listener);
    }
  }

  handOver(channel: string, callback: Callback): void {
    const early = this.#channels.get(channel);
    if (!early) return;
    this.#channels.delete(channel);
    this.#messages.removeListener(channel, early.listener);
    for (const args of early.waiting) callback(...args);
  }
}
