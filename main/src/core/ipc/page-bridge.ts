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
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('IPC');

type PageMessages = Pick<IpcRenderer, 'invoke' | 'on' | 'send'>;
type Callback = (...args: unknown[]) => unknown;

/** Everything that a page can reach of the main process: the methods and events of the contract. */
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
      // The event object must not reach the page: it would expose `ipcRenderer`.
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
 * The listeners of one event. Pages subscribe only after rendering, so messages are buffered for the first
 * listener: all of them for events that add up, the latest one for others.
 */
class EventListeners {
  readonly #addsUp: boolean;
  readonly #callbacks = new Set<{ callback: Callback }>();
  /** Undefined after the first subscription. */
  #early: { args: unknown[]; onHeard: (end: Promise<void>) => void }[] | undefined = [];

  constructor(addsUp: boolean) {
    this.#addsUp = addsUp;
  }

  /** Resolves once every listener has finished. */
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

/** An error in one listener must not prevent the others from running. */
async function callSafely(callback: Callback, args: unknown[]): Promise<void> {
  try {
    await callback(...args);
  } catch (error) {
    log.error('이벤트 리스너 처리 실패', error);
  }
}
