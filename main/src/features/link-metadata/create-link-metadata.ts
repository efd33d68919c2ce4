import { ogMetadata } from '#shared/ipc/namespaces/link-metadata.ts';
import type { Feature } from '../../core/feature.ts';
import { bindIpcHandlers } from '../../core/ipc/bind-handlers.ts';
import type { ProxiedFetch } from '../../core/net/proxied-fetch.ts';
import { OgMetadataFetcher } from './og-metadata-fetcher.ts';

/** Creates previews of links. */
export function createLinkMetadata({ fetch }: { fetch: ProxiedFetch }) {
  const fetcher = new OgMetadataFetcher(fetch);
  const handlers = bindIpcHandlers(ogMetadata, { fetchOgMetadata: (_event, url) => fetcher.fetch(url) });
  return { services: {}, handlers: [handlers] } satisfies Feature;
}
