import { vi } from 'vitest';
import { ipcChannel } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { IpcEvents, IpcNamespace, PageBridge } from '#shared/ipc/types.ts';

export type TestBridge = ReturnType<typeof publishTestBridge>;

type Listener = (...args: unknown[]) => void;

/** What a page asks for as soon as it opens. */
const firstAnswers: Record<string, unknown> = {
  getFolderState: 'readable',
  getRecentProjects: { projectPaths: [], homePath: '' },
  listIntegratedProjects: [],
  listGroups: [],
  recentFolders: [],
};

/**
 * Publishes a bridge into the tested page. Every other call succeeds with null until the test says otherwise,
 * as in `vi.mocked(window.torvan.auth.getUser).mockResolvedValue(...)`.
 */
export function publishTestBridge() {
  const subscriptions = new Set<{ channel: string; listener: Listener }>();

  const namespaces = Object.values(ipcContractRegistry).map(({ name, methods }) => {
    const calls = methods.map((method) => [
      method,
      vi.fn(async () => ({ ok: true, data: firstAnswers[method] ?? null })),
    ]);
    const setListener = (event: string, listener: Listener) => {
      const subscription = { channel: ipcChannel(name, event), listener };
      subscriptions.add(subscription);
      return () => subscriptions.delete(subscription);
    };
    return [name, { ...Object.fromEntries(calls), setListener }];
  });
  window.torvan = Object.fromEntries(namespaces) as PageBridge;

  return {
    /** Sends an event of the main process to the page. */
    emit<Namespace extends IpcNamespace, Event extends keyof IpcEvents<Namespace> & string>(
      namespace: Namespace,
      event: Event,
      ...args: IpcEvents<Namespace>[Event] extends unknown[] ? IpcEvents<Namespace>[Event] : never
    ): void {
      for (const { channel, listener } of [...subscriptions]) {
        if (channel === ipcChannel(namespace, event)) listener(...args);
      }
    },
  };
}
