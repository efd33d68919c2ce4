/*
 * Puts a small bridge on `window.torvan` that answers from the address and from the samples
 * directory instead of the application. The cast hides that just three namespaces exist; pages
 * that need more add it afterwards.
 */
import type { PageBridge } from '#shared/ipc/types.ts';
import { decodeText } from '#shared/service-api/decode-text.ts';

const unsubscribe = () => {};

/** What the shared parts of a page ask of the application; the language comes from the page's address. */
export function publishStandInBridge(): void {
  const config: PageBridge['config'] = {
    // Any key is looked up in the query; one that is absent succeeds with null.
    get: async (key) => ({ ok: true, data: new URLSearchParams(location.search).get(key) }),
    set: async () => ({ ok: true, data: undefined }),
    setListener: () => unsubscribe,
  };
  const docSync: Pick<PageBridge['docSync'], 'readTextFile'> = {
    readTextFile: async (path) => {
      // An HTTP failure becomes an error result, as a caller of the bridge expects.
      const file = await fetch(`./samples/${path}`);
      return file.ok
        ? { ok: true, data: decodeText(new Uint8Array(await file.arrayBuffer())) }
        : { ok: false, error: file.statusText };
    },
  };
  const similaritySearch: Pick<PageBridge['similaritySearch'], 'searchPage'> = {
    searchPage: async () => ({ ok: true, data: [] }),
  };
  window.torvan = { config, docSync, similaritySearch } as PageBridge;
}
