import type { IpcRenderer } from 'electron';
import {
  type IpcContract,
  type IpcEvent,
  type IpcStream,
  ipcChannel,
  STREAM_TAKEN_CHANNEL,
} from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { PageBridge } from '#shared/ipc/types.ts';

type PageMessages = Pick<IpcRenderer, 'invoke' | 'on' | 'send'>;
type Callback = (...args: unknown[]) => unknown;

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

function listenerSetterOf(messages: PageMessages, { name, members, events }: IpcContract) {
  const listeners = new Map(
    events.map((event) => {
      const { kind, addsUp } = members[event] as IpcEvent | IpcStream;
      const ofEvent = new EventListeners(addsUp);
      // The platform's event object would hand the page the message bridge itself.
      messages.on(ipcChannel(name, event), async (_event, ...message) => {
        if (kind === 'event') return ofEvent.call(message);
        const [pieceId, ...args] = message;
        await ofEvent.call(args);
        messages.send(STREAM_TAKEN_CHANNEL, pieceId);
      });
      return [event, ofEvent];
    }),
  );
  return (event: string, callback: Callback) => listeners.get(event)?.add(callback);
}

/**
 * A page listens once its screens stand. Until then messages wait for the first listener: all of those that
 * add up, the latest of the others.
 */
class EventListeners {
  readonly #addsUp: boolean;
  readonly #callbacks = new Set<{ callback: Callback }>();
  /** Absent once somebody has listened. */
  #early: { args: unknown[]; onHeard: (end: Promise<void>) => void }[] | undefined = [];

  constructor(addsUp: boolean) {
    this.#addsUp = addsUp;
  }

  /** Fulfilled once every listener is done. */
  async call(args: unknown[]): Promise<void> {
    if (!this.#early) {
      await Promise.all([...this.#callbacks].map(({ callback }) => callSafely(callback, args)));
      return;
    }
    const { promise, resolve } = Promise.withResolvers<void>();
    if (!this.#addsUp) this.#early.length = 0;
    this.#early.push({ args, onHeard: resolve });
    await promise;
  }

  add(callback: Callback): () => void {
    const listener = { callback };
    this.#callbacks.add(listener);
    const early = this.#early ?? [];
    this.#early = undefined;
    for (const { args, onHeard } of early) onHeard(callSafely(callback, args));
    return () => void this.#callbacks.delete(listener);
  }
}

/** One listener that fails keeps the news from no other one. */
async function callSafely(callback: Callback, args: unknown[]): Promise<void> {
  try {
    await callback(...args);
  } catch (error) {
    console.error('[IPC] 이벤트 리스너 처리 실패', error);
  }
}
