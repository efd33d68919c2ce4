import type { PageBridge } from '#shared/ipc/types.ts';

const unsubscribe = () => {};

/** What the shared parts of a page ask of the application; the language comes from the page's address. */
export function publishStandInBridge(): void {
  const config: PageBridge['config'] = {
    get: async (key) => ({ ok: true, data: new URLSearchParams(location.search).get(key) }),
    set: async () => ({ ok: true, data: undefined }),
    setListener: () => unsubscribe,
  };
  window.torvan = { config } as PageBridge;
}
