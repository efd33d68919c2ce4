import type { IpcRenderer } from 'electron';
import { ipcChannel } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { PageBridge } from '#shared/ipc/types.ts';

type PageMessages = Pick<IpcRenderer, 'invoke' | 'on' | 'removeListener'>;
type Callback = (...args: unknown[]) => void;

/** A page's whole way to the main process: the methods and events of the contract, nothing else. */
export function createPageBridge(messages: PageMessages): PageBridge {
  const namespaces = Object.values(ipcContractRegistry).map(({ name, methods, events }) => [
    name,
    {
      ...Object.fromEntries(methods.map((method) => [method, invokerOf(messages, ipcChannel(name, method))])),
      ...(events.length > 0 && { setListener: listenerSetterOf(messages, name, events) }),
    },
  ]);
  return Object.fromEntries(namespaces);
}

function invokerOf(messages: PageMessages, channel: string) {
  return (...args: unknown[]) => messages.invoke(channel, ...args);
}

function listenerSetterOf(messages: PageMessages, namespace: string, events: readonly string[]) {
  const early = new EarlyMessages(
    messages,
    events.map((event) => ipcChannel(namespace, event)),
  );
  return (event: string, callback: Callback) => {
    const channel = ipcChannel(namespace, event);
    // The platform's event object would hand the page the message bridge itself.
    const listener = (_event: unknown, ...args: unknown[]) => callback(...args);
    messages.on(channel, listener);
    early.handOver(channel, callback);
    return () => {
      messages.removeListener(channel, listener);
    };
  };
}

/** A page listens once its screens stand. Until then the latest message of each channel waits for it. */
class EarlyMessages {
  readonly #messages: PageMessages;
  readonly #waiting = new Map<
    string,
    { listener: (event: unknown, ...args: unknown[]) => void; args?: unknown[] }
  >();

  constructor(messages: PageMessages, channels: readonly string[]) {
    this.#messages = messages;
    for (const channel of channels) {
      const listener = (_event: unknown, ...args: unknown[]) =>
        this.#waiting.set(channel, { listener, args });
      this.#waiting.set(channel, { listener });
      messages.on(channel, listener);
    }
  }

  handOver(channel: string, callback: Callback): void {
    const waiting = this.#waiting.get(channel);
    if (!waiting) return;
    this.#waiting.delete(channel);
    this.#messages.removeListener(channel, waiting.listener);
    if (waiting.args) callback(...waiting.args);
  }
}
